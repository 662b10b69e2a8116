import type { ExportFormat } from '@shared/export/options';

/** The line under the preview; `previewSteps` is the quick preview's limit. */
export function previewNote(format: ExportFormat, previewSteps: number, full: boolean): string {
  switch (format) {
    case 'demo':
      return 'Live preview: click through it here.';
    case 'video':
      return 'Render a full preview to review motion, captions and audio before saving. Changing settings requires a new render.';
    case 'gif':
      return 'Render the full animation to review it before saving. Changing settings requires a new render.';
    case 'docx':
      return `PDF approximation, first ${previewSteps} steps. Word may change line wrapping and page breaks. Open the saved .docx to check the final layout.`;
    case 'pptx':
      return `Approximate preview of the first ${previewSteps} steps.`;
    case 'pdf':
    case 'html':
      return full
        ? 'Full-guide PDF preview.'
        : `Preview of the first ${previewSteps} steps (change how many in Settings).`;
    default:
      return `Preview of the first ${previewSteps} steps.`;
  }
}

/** The same line under a fully rendered video or GIF. */
export function renderedNote(format: ExportFormat): string {
  return format === 'gif'
    ? 'Full animation preview. Save writes this exact GIF.'
    : 'Full video preview. Play or scrub to review it, then save this exact video.';
}

/** The same line while a publishing target is chosen. */
export function publishNote(ninjaArticle: boolean): string {
  return ninjaArticle
    ? 'Same article HTML as publishing. NinjaOne controls the surrounding page and may apply its own theme styles.'
    : 'Guide preview. The published layout may vary by integration.';
}
