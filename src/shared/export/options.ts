export type ExportFormat =
  'pdf' | 'docx' | 'pptx' | 'html' | 'demo' | 'video' | 'gif' | 'markdown' | 'json' | 'images';

interface ExportFormatInfo {
  format: ExportFormat;
  label: string;
  description: string;
  extension: string;
  /** The export is a folder, not one file. */
  folder: boolean;
}

function row(
  format: ExportFormat,
  label: string,
  description: string,
  extension: string,
  folder = false,
): ExportFormatInfo {
  return { format, label, description, extension, folder };
}

/** Every export format, in the order in which they are shown. */
export const EXPORT_FORMATS: readonly ExportFormatInfo[] = [
  row('pdf', 'PDF', 'Print-ready document', 'pdf'),
  row('docx', 'Word', 'Editable .docx document', 'docx'),
  row('pptx', 'PowerPoint', 'One slide per step, with speaker notes', 'pptx'),
  row('html', 'Web page', 'One self-contained HTML file', 'html'),
  row('demo', 'Interactive demo', 'Click-through walkthrough with hotspots', 'html'),
  row('video', 'Video', 'MP4 with zoom, captions and voiceover', 'mp4'),
  row('gif', 'GIF', 'Animated, for chat, tickets and docs', 'gif'),
  row('markdown', 'Markdown', 'For wikis, READMEs and docs sites', 'md', true),
  row('json', 'JSON', 'Structured data and images', 'json', true),
  row('images', 'Images', 'Each annotated screenshot as a file', 'png', true),
];

export function formatInfo(format: ExportFormat): ExportFormatInfo {
  return EXPORT_FORMATS.find((info) => info.format === format)!;
}

export interface CoverOptions {
  layout: 'classic' | 'centered' | 'banner';
  subtitle: string;
  author: string;
  /** An image data address, or empty. */
  logo: string;
  showDate: boolean;
  showStepCount: boolean;
}

export interface GifOptions {
  width: number;
  secondsPerStep: number;
  zoom: boolean;
  captions: boolean;
  titleCard: boolean;
}

export interface VideoOptions {
  height: number;
  secondsPerStep: number;
  zoom: boolean;
  zoomAmount: number;
  zoomSeconds: number;
  captions: boolean;
  voiceover: 'none' | 'windows' | 'ai';
  /** Empty is the default voice. */
  voice: string;
  narration: 'title-description' | 'title';
}

/** One record serves every format; each reads the fields that concern it. */
export interface ExportOptions {
  format: ExportFormat;
  /** The page design of PDF and Word. */
  templateId: string;
  includeIntro: boolean;
  coverPage: boolean;
  toc: boolean;
  numbering: boolean;
  checkboxes: boolean;
  imageFormat: 'png' | 'jpeg';
  jpegQuality: number;
  /** Cap on a picture's longer side in pixels; 0 keeps the full size. */
  imageMaxWidth: number;
  clickMarkers: boolean;
  accent: string;
  font: string;
  theme: 'light' | 'dark';
  cover: CoverOptions;
  /** Markdown: pictures inside the file instead of beside it. */
  embedImages: boolean;
  video: VideoOptions;
  gif: GifOptions;
  markdownCallouts?: 'github' | 'plain';
  /** Images: one ZIP file. */
  imageArchive?: boolean;
  pageSize: string;
  landscape: boolean;
  stepFlow: string;
  header: string;
  footer: string;
  pageNumbers: boolean;
}

export interface ExportPreset {
  id: string;
  name: string;
  options: ExportOptions;
}

export interface ExportSettings {
  /** The options last used for each format. */
  last: Record<ExportFormat, ExportOptions>;
  presets: ExportPreset[];
  draftWatermark: boolean;
}

const defaultCover: CoverOptions = {
  layout: 'classic',
  subtitle: '',
  author: '',
  logo: '',
  showDate: true,
  showStepCount: true,
};

const defaultGif: GifOptions = {
  width: 800,
  secondsPerStep: 2.5,
  zoom: true,
  captions: true,
  titleCard: true,
};

const defaultVideo: VideoOptions = {
  height: 1080,
  secondsPerStep: 4,
  zoom: true,
  zoomAmount: 1.8,
  zoomSeconds: 1.6,
  captions: true,
  voiceover: 'none',
  voice: '',
  narration: 'title-description',
};

export const defaultExportOptions: ExportOptions = {
  format: 'pdf',
  templateId: 'builtin-modern',
  includeIntro: true,
  coverPage: true,
  toc: true,
  numbering: true,
  checkboxes: false,
  imageFormat: 'png',
  jpegQuality: 0.88,
  imageMaxWidth: 1600,
  clickMarkers: true,
  accent: '#1f66dd',
  font: '',
  theme: 'light',
  cover: defaultCover,
  embedImages: false,
  video: defaultVideo,
  gif: defaultGif,
  pageSize: 'A4',
  landscape: false,
  stepFlow: 'keep-together',
  header: '[[Guide_Title]]',
  footer: '',
  pageNumbers: true,
};

export const defaultExportSettings: ExportSettings = {
  last: Object.fromEntries(
    EXPORT_FORMATS.map(({ format }) => [format, { ...defaultExportOptions, format }]),
  ) as Record<ExportFormat, ExportOptions>,
  presets: [],
  draftWatermark: true,
};
