import type { ImportPreview, ImportResult } from '@shared/transfer';
import { ImportDialog } from './ImportDialog';

async function load(): Promise<ImportPreview | null> {
  const library = await api.transfer.findFolge();
  return library && { candidates: library.candidates, errors: [] };
}

interface FolgeImportDialogProps {
  folderId: string | null;
  onClose: () => void;
  onDone?: (result: ImportResult) => void;
}

/** Brings guides over from Folge's own library on this computer. */
export function FolgeImportDialog(props: FolgeImportDialogProps) {
  return <ImportDialog title="Import from Folge" load={load} run={api.transfer.importFolge} {...props} />;
}
