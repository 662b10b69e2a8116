import type { SyncState } from '@shared/cloud/sync';
import { CloudAlert, CloudCheck, CloudDownload, CloudUpload, type LucideIcon } from 'lucide-react';
import { goTo, routes } from '@/lib/routes';
import './syncBadge.css';

const SYNC_BADGE: Record<SyncState, { label: string; tone: string; Icon: LucideIcon }> = {
  synced: { label: 'Up to date in Dovra Cloud', tone: 'good', Icon: CloudCheck },
  local: { label: 'Changed here, waiting to upload', tone: 'progress', Icon: CloudUpload },
  cloud: { label: 'A newer version is in Dovra Cloud', tone: 'progress', Icon: CloudDownload },
  conflict: {
    label: 'Changed here and in the cloud: you choose which to keep',
    tone: 'attention',
    Icon: CloudAlert,
  },
};

export function SyncBadge({ state }: { state: SyncState }) {
  const { label, tone, Icon } = SYNC_BADGE[state];
  return (
    <button
      type="button"
      className="mark sync-badge"
      aria-label={label}
      data-tooltip={label}
      data-tone={tone}
      onClick={() => goTo(routes.settings('sync'))}
    >
      <Icon aria-hidden="true" size={14} />
    </button>
  );
}
