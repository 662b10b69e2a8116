import type { ImportResult } from '@shared/transfer';
import { FolgeImportDialog } from '@/components/importDialog/FolgeImportDialog';
import { ImportDialog } from '@/components/importDialog/ImportDialog';
import { ImportDocumentDialog } from '@/import/DocumentImportHost';
import type { DocumentSource } from '@/import/documentSource';
import { goTo, routes } from '@/lib/routes';
import { useLibrary } from '@/stores/library';

/** What to import: guide files, by their paths, the library of Folge, or a document. */
export type ImportRequest = string[] | 'folge' | DocumentSource;

/** A single new guide is what the person wants to see next, unless more files wait to be imported. */
function openSingle({ imported }: ImportResult): void {
  const [guide] = imported;
  if (guide && imported.length === 1 && !useLibrary.getState().pendingImport)
    goTo(routes.guide(guide.guideId));
}

interface GuideImportProps {
  request: ImportRequest;
  /** The folder on offer for new guides. */
  folderId: string | null;
  onClose: () => void;
}

export function GuideImport({ request, ...props }: GuideImportProps) {
  if (request === 'folge') return <FolgeImportDialog onDone={openSingle} {...props} />;
  if (!Array.isArray(request)) return <ImportDocumentDialog source={request} {...props} />;
  return (
    <ImportDialog
      title="Import guides"
      load={() => api.transfer.inspect(request)}
      run={(options) => api.transfer.import(request, options)}
      onDone={openSingle}
      {...props}
    />
  );
}
