import { TriangleAlert } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { ConnectFirst, Loading, Problem } from '../cloud/parts';
import { useAction } from '../cloud/useAction';
import { Card, PageHeader } from '../layout';
import { AddGuides } from './AddGuides';
import { CloudOnlyGuides } from './CloudOnlyGuides';
import { SyncedGuides } from './SyncedGuides';
import { SyncingCard } from './SyncingCard';
import { useSyncStatus } from './useSyncStatus';
import './sync.css';

export function SyncSettingsPage() {
  const { status, problem, library, removed, dismissRemoved, load } = useSyncStatus();
  const action = useAction(load);
  const synced = new Set(status?.guides.map(({ guideId }) => guideId));

  return (
    <>
      <PageHeader
        title="Cloud sync"
        description="Keep guides in Dovra Cloud and carry on editing them from another computer you sign in on. Guides are encrypted on this computer before they are uploaded."
      />
      {!status && (problem ? <Problem>{problem}</Problem> : <Loading />)}
      {status?.ready === false && (
        <Card>
          <ConnectFirst description="Sign in with your Dovra account to keep guides in the cloud." />
        </Card>
      )}
      {status?.ready && (
        <>
          {removed.length > 0 && <RemovedNotice titles={removed} onDismiss={dismissRemoved} />}
          <SyncingCard status={status} problem={problem} action={action} load={load} />
        </>
      )}
      {status?.listed && (
        <>
          <SyncedGuides guides={status.guides} action={action} />
          {library && <AddGuides guides={library.filter(({ id }) => !synced.has(id))} action={action} />}
          {status.cloudOnly.length > 0 && <CloudOnlyGuides guides={status.cloudOnly} action={action} />}
        </>
      )}
    </>
  );
}

function RemovedNotice({ titles, onDismiss }: { titles: string[]; onDismiss: () => void }) {
  const subject = titles.length === 1 ? `“${titles[0]}” was` : `${titles.length} guides were`;
  return (
    <div role="status" className="sync-notice">
      <TriangleAlert />
      <p>{subject} removed from Dovra Cloud on another computer. They stay here, no longer synced.</p>
      <Button onClick={onDismiss}>OK</Button>
    </div>
  );
}
