import { RefreshCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import { create } from 'zustand';
import { toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { Spinner } from '@/components/ui/Spinner';
import { changedSincePublished, publishGuide } from '@/export/publish/publishGuide';
import { attempt } from '@/lib/actions';
import { errorMessage } from '@/lib/errorMessage';
import { plural } from '@/lib/format';
import { useSettings } from '@/stores/settings';
import { Row } from '../../layout';

/** The run goes on when its card is closed, and a second one would upload every file twice. */
const useRun = create<{ progress: string | null }>(() => ({ progress: null }));

async function updateChanged(): Promise<void> {
  const guides = await changedSincePublished('ninjaone');
  const failures: string[] = [];
  for (const [at, { id, title }] of guides.entries()) {
    useRun.setState({ progress: `Updating ${at + 1} of ${guides.length}: ${title}` });
    try {
      const { warning } = await publishGuide(id, 'ninjaone', { mode: 'update' });
      if (warning) toast(`${title}: ${warning}`, 'error');
    } catch (error) {
      failures.push(`${title}: ${errorMessage(error)}`);
    }
  }
  const updated = plural(guides.length - failures.length, 'guide');
  if (failures.length > 0) toast(`${updated} updated; ${failures.length} failed. ${failures[0]}`, 'error');
  else toast(`${updated} updated in NinjaOne`);
}

async function updateAll(): Promise<void> {
  useRun.setState({ progress: '' });
  await attempt(updateChanged);
  useRun.setState({ progress: null });
}

function countText(count: number | null): string {
  if (count === null) return 'Checking…';
  return count > 0
    ? `${plural(count, 'guide')} changed since it was last published.`
    : 'Everything published is up to date.';
}

export function UpdateAll() {
  const settings = useSettings(({ settings }) => settings);
  const { progress } = useRun();
  const running = progress !== null;
  const [count, setCount] = useState<number | null>(null);
  useEffect(
    () => void attempt(async () => setCount((await changedSincePublished('ninjaone')).length)),
    [settings, running],
  );

  return (
    <>
      <Row title="Update published guides" description={countText(count)}>
        <Button disabled={running || !count} onClick={updateAll}>
          {running ? <Spinner /> : <RefreshCw aria-hidden="true" />}
          Update all
        </Button>
      </Row>
      {progress && (
        <p role="status" className="integration-opened integration-hint">
          {progress}
        </p>
      )}
    </>
  );
}
