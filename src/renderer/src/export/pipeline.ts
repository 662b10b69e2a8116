import { activeBrand, brandOptions } from '@shared/brand';
import { buildDocument, type DocumentInput } from '@shared/export/buildDocument';
import type { ExportDocument, ExportImageRef } from '@shared/export/document';
import type { ExportFile, ExportTarget } from '@shared/export/job';
import type { ExportOptions } from '@shared/export/options';
import type { PdfSettings } from '@shared/export/pdfSettings';
import { designValues, placeholderValues } from '@shared/export/placeholderValues';
import { fillSections } from '@shared/export/print/sections';
import { fillPlaceholders } from '@shared/export/richtext';
import type { DocumentTemplate } from '@shared/export/template';
import type { Guide, Step } from '@shared/records';
import type { AppSettings } from '@shared/settings';
import { describeMissing } from './describeMissing';
import { embedPictures, type PageWriter } from './embedPictures';
import { exportDesign } from './exportDesign';
import { toDataUri } from './images';
import { coverGround, legibleLogo } from './logoPlate';
import { placeholderSource } from './placeholderSource';
import { render } from './renderers';
import { sendJob } from './sendJob';
import { makePictures, type RasterCache, rasterOptions } from './stepPictures';
import type { SpokenTexts } from './video/voiceover';
import { waitForScans } from './waitForScans';

export interface ExportBuildOptions {
  options: ExportOptions;
  settings: AppSettings;
  /** Used in place of the design that the options name. */
  template?: DocumentTemplate;
  /** Only the first steps, for a preview. */
  limit?: number;
  /** The most pixels on a picture's longer side, whatever the format asks for. */
  maxSide?: number;
  noImages?: boolean;
  /** Only shown inside the application, so it need not wait for queued scans. */
  preview?: boolean;
  cache?: RasterCache;
  /** What earlier builds have had spoken. */
  spoken?: SpokenTexts;
  signal?: AbortSignal;
  onProgress?: (done: number, total: number, label?: string) => void;
}

/** A finished export in memory. */
export interface ExportBuild {
  title: string;
  doc: ExportDocument;
  /** Fills the placeholders of a text as those of the guide were. */
  fill(text: string): string;
  /** The guide's change time when it was read. */
  guideUpdatedAt: string;
  /** A picture of the export as a data address; empty for one it does not hold. */
  imageSrc(image: ExportImageRef): string;
  /** Writes a page that has the export's pictures inside. */
  embedPictures(write: PageWriter): Uint8Array;
  files: ExportFile[];
  /** The path of the file that is opened first. */
  main: string;
  pdf?: PdfSettings;
  /** One loop of a GIF, in seconds. */
  duration?: number;
  /** What the person should know of it. */
  warnings: string[];
}

export async function buildExport(guideId: string, build: ExportBuildOptions): Promise<ExportBuild> {
  if (!build.preview && !build.noImages) await waitForScans(guideId, build);
  const [guide, steps] = await Promise.all([api.guides.get(guideId), api.steps.list(guideId)]);
  if (!guide) throw new Error('This guide no longer exists');
  return buildFrom(guide, steps, build);
}

async function buildFrom(guide: Guide, steps: Step[], build: ExportBuildOptions): Promise<ExportBuild> {
  const { settings, limit, cache, signal, onProgress } = build;
  const brand = activeBrand(settings.brand);
  const branded = brandOptions(build.options, brand);
  const logo = await legibleLogo(branded.cover.logo, coverGround(branded));
  const options = { ...branded, cover: { ...branded.cover, logo } };
  const bare: DocumentInput = {
    ...placeholderSource(guide, settings),
    guide,
    steps,
    image: () => null,
    sourceSize: () => null,
  };
  const outline = buildDocument(bare).steps;
  const byId = new Map(steps.map((step) => [step.id, step]));
  const included = outline.slice(0, limit).map(({ id }) => byId.get(id)!);

  const raster = rasterOptions(options, guide.settings.focusedView);
  if (build.maxSide !== undefined) raster.maxSide = build.maxSide;
  const pictured = included.filter(({ imagePath, settings }) => imagePath && !settings.contentBlock);
  const pictures = await makePictures(build.noImages ? [] : pictured, { raster, cache, signal, onProgress });

  const { image, sourceSize, files, missing } = pictures;
  const doc = buildDocument({ ...bare, limit, image, sourceSize, pictures: raster });

  const stepCount = outline.filter(({ number }) => number).length;
  const own = placeholderValues(bare, stepCount);
  const values = designValues(bare, stepCount);
  const fill = (text: string) => fillPlaceholders(text, own);
  const find = ({ name }: ExportImageRef) => files.get(name) ?? null;
  const embed = (write: PageWriter) => embedPictures(write, find);
  const rendered = await render({
    doc,
    options,
    values,
    sop: fillSections(guide.settings.sop, fill),
    design: () => exportDesign(options, guide, settings, values, build.template),
    pictures: [...files].map(([path, { bytes }]) => ({ path, data: bytes })),
    embedPictures: embed,
    image: find,
    spoken: build.spoken,
    quick: limit !== undefined,
    signal,
    onProgress,
  });
  const lost = new Set(missing.map(({ id }) => id));
  return {
    ...rendered,
    title: doc.title || 'Guide',
    doc,
    fill,
    guideUpdatedAt: guide.updatedAt,
    embedPictures: embed,
    imageSrc(image) {
      const picture = find(image);
      return picture ? toDataUri(picture.bytes, picture.mime) : '';
    },
    warnings: lost.size > 0 ? [describeMissing(outline.filter(({ id }) => lost.has(id)))] : [],
  };
}

interface ExportRun extends Omit<ExportBuildOptions, 'template' | 'limit' | 'maxSide' | 'cache' | 'preview'> {
  /** One of several exports: never replaces a file. */
  batch?: boolean;
  /** Written as it is, in place of a new build. */
  built?: ExportBuild;
}

export interface FinishedExport {
  /** The main file on disk. */
  path: string;
  warnings: string[];
}

/** Exports a guide into a folder that the person chose. */
export async function runExport(
  guideId: string,
  target: ExportTarget,
  run: ExportRun,
): Promise<FinishedExport> {
  const { options, signal, onProgress, batch } = run;
  const { files, main, pdf, warnings } = run.built ?? (await buildExport(guideId, run));
  // The core cannot tell how far it is.
  onProgress?.(0, 0);
  const archive = options.format === 'images' && options.imageArchive === true;
  const job = { format: options.format, target, files, main, pdf, batch, archive };
  return { path: await sendJob(api.export.write, job, signal), warnings };
}
