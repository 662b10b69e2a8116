import { CloudCard } from './cloud/CloudCard';
import { PageHeader } from './layout';

export function IntegrationsSettingsPage() {
  return (
    <>
      <PageHeader
        title="Integrations"
        description="Publish guides straight to the tools your team already uses, and keep them up to date from Dovra."
      />
      <CloudCard />
    </>
  );
}
