export const VIDEO_EXTENSIONS = ['mp4', 'webm', 'mov', 'm4v', 'mkv'];

/** What guides can be made from. */
export const DOCUMENT_EXTENSIONS = ['docx', 'pdf', ...VIDEO_EXTENSIONS];

export const NOT_A_DOCUMENT = 'Only Word (.docx), PDF and video files can be turned into guides';

export const extensionOf = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase();

export function documentKind(name: string): 'docx' | 'pdf' | 'video' | null {
  const extension = extensionOf(name);
  if (extension === 'docx' || extension === 'pdf') return extension;
  return VIDEO_EXTENSIONS.includes(extension) ? 'video' : null;
}

export const isDocumentFile = (name: string) => documentKind(name) !== null;

/** The title of a guide whose document has none. */
export function baseName(name: string): string {
  return (
    name
      .replace(/\.[^.]*$/, '')
      .replace(/_+/g, ' ')
      .trim() || 'Imported guide'
  );
}
