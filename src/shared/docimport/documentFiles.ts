export const VIDEO_EXTENSIONS = ['mp4', 'webm', 'mov', 'm4v', 'mkv'];

/** What guides can be made from. */
export const DOCUMENT_EXTENSIONS = ['docx', 'pdf', ...VIDEO_EXTENSIONS];

/** Whether a guide can be made from a file of this name. */
export function isDocumentFile(name: string): boolean {
  return DOCUMENT_EXTENSIONS.includes(name.slice(name.lastIndexOf('.') + 1).toLowerCase());
}
