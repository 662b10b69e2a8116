import type { UpdateState } from '@shared/updates';
import { RefreshCw } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { Spinner } from '@/components/ui/Spinner';
import { Toggle } from '@/components/ui/Toggle';
import { saveSettings } from '@/lib/saveSettings';
import { installUpdate, useUpdateState } from '@/lib/useUpdateState';
import { useSettings } from '@/stores/settings';
import { Card, Row } from './layout';
import './updatesCard.css';

function statusLine({ status, available = '', percent = 0, checkedAt, message }: UpdateState): string {
  switch (status) {
    case 'unsupported':
      return 'This copy can’t update itself (a development build, or one built without a release location).';
    case 'managed':
      return 'Your organization manages updates for this computer.';
    case 'idle':
      return 'Dovra checks for new versions in the background.';
    case 'checking':
      return 'Checking for a new version…';
    case 'current': {
      const checked = checkedAt ? ` (checked ${new Date(checkedAt).toLocaleString()})` : '';
      return `You have the latest version${checked}.`;
    }
    case 'downloading':
      return `Downloading version ${available}… ${Math.round(percent)}%`;
    case 'ready':
      return `Version ${available} is ready. It installs when you restart Dovra.`;
    case 'error':
      return message || 'The update check failed.';
  }
}

export function UpdatesCard() {
  const { state, check } = useUpdateState();
  const autoUpdate = useSettings(({ settings }) => settings.general.autoUpdate);
  if (!state) return null;
  const { status, version } = state;
  const fixed = status === 'unsupported' || status === 'managed';

  return (
    <Card title="Updates">
      <Row
        title={`Version ${version}`}
        description={
          <span role="status" className={`update-status update-status-${status}`}>
            {statusLine(state)}
          </span>
        }
      >
        {status === 'ready' ? (
          <Button variant="primary" onClick={installUpdate}>
            Restart and update
          </Button>
        ) : (
          <Button disabled={fixed || status === 'checking' || status === 'downloading'} onClick={check}>
            {status === 'checking' ? <Spinner /> : <RefreshCw />}
            Check for updates
          </Button>
        )}
      </Row>
      <Row
        title="Check automatically"
        description="Looks for a new version when Dovra starts and every few hours, and downloads it in the background."
      >
        <Toggle
          label="Check for updates automatically"
          checked={autoUpdate}
          disabled={fixed}
          onChange={(on) => saveSettings({ general: { autoUpdate: on } })}
        />
      </Row>
    </Card>
  );
}
