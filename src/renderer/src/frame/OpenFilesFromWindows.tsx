import { useEffect, useState } from 'react';
import { toast } from '@/components/dialogs';
import { useWorkInDialog } from '@/components/ui/dialogStack';
import { recordReportError } from '@/lib/reportErrors';
import { goTo, routes } from '@/lib/routes';
import { useApiEvent } from '@/lib/useApiEvent';
import { GuideImport } from '@/pages/library/GuideImport';
import { useLibrary } from '@/stores/library';

async function takeOpenFiles(): Promise<void> {
  const paths = await api.app.takeOpenFiles();
  if (!paths.length) return;
  useLibrary.setState(({ pendingImport }) => ({ pendingImport: [...(pendingImport ?? []), ...paths] }));
}

/**
 * Offers to import the guide files that were opened with the app, also those from before this page was there. They
 * wait until no dialog is open that leaving its page would close, with the export that may run in it.
 */
export function OpenFilesFromWindows() {
  const [request, setRequest] = useState<string[] | null>(null);
  const pendingImport = useLibrary((library) => library.pendingImport);
  const folderId = useLibrary(({ view }) => (view.kind === 'folder' ? view.id : null));
  const dialogOpen = useWorkInDialog();
  const take = () => void takeOpenFiles().catch((error) => recordReportError('Opening guide files', error));
  useEffect(take, []);
  useApiEvent('open-files', take);
  useEffect(() => {
    if (pendingImport && dialogOpen) toast('The guide file opens once this dialog is closed.');
  }, [pendingImport]);
  useEffect(() => {
    if (!pendingImport || request || dialogOpen) return;
    useLibrary.setState({ pendingImport: null });
    setRequest(pendingImport);
    goTo(routes.library);
  }, [pendingImport, request, dialogOpen]);

  return request && <GuideImport request={request} folderId={folderId} onClose={() => setRequest(null)} />;
}
