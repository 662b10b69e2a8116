import { create } from 'zustand';
import { lazyNamed } from '@/lib/lazyNamed';
import type { DocumentSource } from './documentSource';

export const ImportDocumentDialog = lazyNamed(() => import('./ImportDocumentDialog'), 'ImportDocumentDialog');

const useDocumentImport = create<{ source: DocumentSource | null }>(() => ({ source: null }));

/** Opens the import on whichever page is shown. The guide goes to the top level. */
export const openDocumentImport = (source: DocumentSource) => useDocumentImport.setState({ source });
const close = () => useDocumentImport.setState({ source: null });

export function DocumentImportHost() {
  const { source } = useDocumentImport();
  return source && <ImportDocumentDialog source={source} folderId={null} onClose={close} />;
}
