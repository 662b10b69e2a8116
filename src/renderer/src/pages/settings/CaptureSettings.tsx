import { MarkerCard } from './capture/MarkerCard';
import { TitlesCard } from './capture/TitlesCard';
import { TriggerCard } from './capture/TriggerCard';
import { TypingCard } from './capture/TypingCard';
import { PageHeader } from './layout';

export function CaptureSettings() {
  return (
    <>
      <PageHeader
        title="Capturing"
        description="What a click records while you capture a guide, and how each screenshot looks."
      />
      <TriggerCard />
      <MarkerCard />
      <TitlesCard />
      <TypingCard />
    </>
  );
}
