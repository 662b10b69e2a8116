import type { ExportDocument, ExportImageRef } from '@shared/export/document';
import type { ExportFile } from '@shared/export/job';
import { renderJson } from '@shared/export/jsonFile';
import { renderMarkdown } from '@shared/export/markdown';
import type { ExportFormat, ExportOptions } from '@shared/export/options';
import type { PdfSettings } from '@shared/export/pdfSettings';
import type { PictureLookup } from '@shared/export/picture';
import type { PlaceholderTable } from '@shared/export/placeholderValues';
import type { SopInfo } from '@shared/export/sop';
import type { DocumentTemplate } from '@shared/export/template';
import type { PageWriter } from './embedPictures';
import type { SpokenTexts } from './video/voiceover';

/** Everything that a format is made of. */
export interface ExportContent {
  doc: ExportDocument;
  options: ExportOptions;
  values: PlaceholderTable;
  sop: SopInfo;
  /** Only formats laid out in pages ask for it. */
  design(): Promise<DocumentTemplate>;
  /** The pictures as files of the export. */
  pictures: ExportFile[];
  /** Writes a file that has its pictures inside. */
  embedPictures(write: PageWriter): Uint8Array;
  image: PictureLookup;
  spoken?: SpokenTexts;
  /** A preview of the first steps, for which nothing is encoded. */
  quick: boolean;
  signal?: AbortSignal;
  onProgress?: (done: number, total: number, label?: string) => void;
}

export interface RenderedExport {
  files: ExportFile[];
  /** The path of the file that is opened first. */
  main: string;
  pdf?: PdfSettings;
  /** One loop of a GIF, in seconds. */
  duration?: number;
}

type Renderer = (content: ExportContent) => RenderedExport | Promise<RenderedExport>;

const NO_FILES: RenderedExport = { main: '', files: [] };
const VIDEO_PHASES = { voice: 'Recording voiceover', video: 'Rendering video' };

const nameOf = (image: ExportImageRef) => image.name;

function oneFile(main: string, data: ExportFile['data'], pictures: ExportFile[] = []): RenderedExport {
  return { main, files: [{ path: main, data }, ...pictures] };
}

/** Heavy renderers are imported on first use, to keep them out of start-up. */
const renderers: Record<ExportFormat, Renderer> = {
  async pdf({ doc, values, sop, design, pictures }) {
    const { renderTemplatePdf } = await import('@shared/export/print/renderTemplatePdf');
    const template = await design();
    const { body, cover, settings } = renderTemplatePdf({ doc, template, sop, values, imageSrc: nameOf });
    const pages = oneFile('index.html', body, pictures);
    if (cover === null) return { ...pages, pdf: settings };
    const path = 'cover.html';
    return { ...pages, files: [...pages.files, { path, data: cover }], pdf: { ...settings, cover: path } };
  },

  async docx(content) {
    if (content.quick) return renderers.pdf(content);
    const { doc, values, sop, design, image } = content;
    const [{ renderDocx }, painters, template] = await Promise.all([
      import('@shared/export/word/renderDocx'),
      import('./pageGraphics'),
      design(),
    ]);
    return oneFile('guide.docx', await renderDocx({ doc, template, sop, values, image, painters }));
  },

  async pptx({ doc, options, values, image, quick }) {
    if (quick) {
      const { renderHtml } = await import('@shared/export/web/page');
      return oneFile('preview.html', renderHtml({ doc, options, values, mode: 'pdf', imageSrc: nameOf }));
    }
    const { renderPptx } = await import('@shared/export/slides/renderPptx');
    return oneFile('guide.pptx', renderPptx({ doc, options, values, image }));
  },

  async html({ doc, options, values, embedPictures }) {
    const { renderHtml } = await import('@shared/export/web/page');
    const page = embedPictures((imageSrc) => renderHtml({ doc, options, values, mode: 'html', imageSrc }));
    return oneFile('guide.html', page);
  },

  async demo({ doc, options, embedPictures }) {
    const { renderDemo } = await import('@shared/export/demo/renderDemo');
    return oneFile(
      'demo.html',
      embedPictures((imageSrc) => renderDemo({ doc, options, imageSrc })),
    );
  },

  async video({ quick, onProgress, ...content }) {
    if (quick) return NO_FILES;
    const { renderVideo } = await import('./video/renderVideo');
    const bytes = await renderVideo({
      ...content,
      onProgress: (phase, done, total) => onProgress?.(done, total, VIDEO_PHASES[phase]),
    });
    return oneFile('guide.mp4', bytes);
  },

  async gif({ quick, onProgress, ...content }) {
    if (quick) return NO_FILES;
    const { renderGif } = await import('./gif/renderGif');
    let duration: number | undefined;
    const bytes = await renderGif({
      ...content,
      onMetadata: (seconds) => (duration = seconds),
      onProgress: (done, total) => onProgress?.(done, total, 'Making the GIF'),
    });
    return { ...oneFile('guide.gif', bytes), duration };
  },

  markdown({ doc, options, pictures, embedPictures, quick }) {
    const write: PageWriter = (imageRef) => renderMarkdown({ doc, options, imageRef });
    // Pictures inside the file would drown the text that a preview shows.
    if (options.embedImages && !quick) return oneFile('README.md', embedPictures(write));
    return oneFile('README.md', write(nameOf), pictures);
  },

  json: ({ doc, pictures }) => oneFile('guide.json', renderJson(doc, 'Dovra'), pictures),

  images({ pictures }) {
    const files = pictures.map(({ path, data }) => ({ path: path.replace(/^images\//, ''), data }));
    if (!files[0]) throw new Error('This guide has no screenshots to export');
    return { main: files[0].path, files };
  },
};

export async function render(content: ExportContent): Promise<RenderedExport> {
  return renderers[content.options.format](content);
}
