import type { ExportOptions } from '@shared/export/options';
import {
  type PublishedRecord,
  type PublishJob,
  type PublishResult,
  type PublishTarget,
  targetLabel,
} from '@shared/publish';
import { ninjaFileName } from '@shared/publish/ninjaone';
import { pictureName } from '@shared/publish/pieces';
import type { Folder, Guide, GuideSummary } from '@shared/records';
import { useSettings } from '@/stores/settings';
import { lastOptions } from '../exportOptions';
import { buildExport, type ExportBuild } from '../pipeline';
import { sendJob } from '../sendJob';

type JobOptions =
  | 'title'
  | 'mode'
  | 'format'
  | 'replaceToken'
  | 'parentId'
  | 'parentName'
  | 'numbering'
  | 'intro'
  | 'folder'
  | 'articleStyle';

export interface PublishOptions extends Partial<Pick<PublishJob, JobOptions>> {
  /** The recorded page that a new one is made beside. Without a mode, any other recorded page is updated. */
  besidePageId?: string | null;
  /** Laid over the saved options when NinjaOne gets a file. */
  exportOptions?: Partial<ExportOptions>;
  onProgress?: (text: string) => void;
  signal?: AbortSignal;
}

interface Content {
  job: Pick<PublishJob, 'title' | 'doc' | 'guideUpdatedAt' | 'images' | 'file'>;
  warnings: string[];
}

const FILE_TYPES = {
  pdf: 'application/pdf',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
};

const bytesOf = ({ files }: ExportBuild, name: string) =>
  files.find(({ path }) => path === name)!.data as Uint8Array;

function build(
  guideId: string,
  options: ExportOptions,
  { onProgress, signal }: PublishOptions,
  noImages = false,
) {
  onProgress?.(noImages ? 'Preparing article…' : 'Preparing screenshots…');
  return buildExport(guideId, {
    options,
    settings: useSettings.getState().settings,
    noImages,
    signal,
    onProgress(done, total, label) {
      if (total > 0) onProgress?.(label ? `${label}…` : `Preparing screenshots ${done} of ${total}…`);
    },
  });
}

async function fileContent(
  guideId: string,
  title: string,
  format: 'pdf' | 'docx',
  options: PublishOptions,
): Promise<Content> {
  const built = await build(guideId, { ...lastOptions(format), ...options.exportOptions, format }, options);
  const { doc, guideUpdatedAt, files, main, pdf, warnings } = built;
  const filled = built.fill(title);
  const print = () => {
    options.onProgress?.('Making the PDF…');
    return sendJob(
      api.export.renderPdf,
      { format, target: { dir: '', name: 'guide' }, files, main, pdf },
      options.signal,
    );
  };
  const bytes = format === 'pdf' ? await print() : bytesOf(built, main);
  const file = { name: ninjaFileName(filled, format), bytes, mime: FILE_TYPES[format] };
  return { job: { title: filled, doc, guideUpdatedAt, images: [], file }, warnings };
}

async function pageContent(
  guideId: string,
  title: string,
  target: PublishTarget,
  options: PublishOptions,
): Promise<Content> {
  const toNinja = target === 'ninjaone';
  const imageFormat = toNinja ? 'jpeg' : 'png';
  const pictures = { imageFormat, jpegQuality: 0.85, imageMaxWidth: toNinja ? 1400 : 1600 } as const;
  const noImages = toNinja && useSettings.getState().settings.publish.ninjaone.images !== 'kept';
  const built = await build(
    guideId,
    { ...lastOptions('html'), ...pictures, format: 'json' },
    options,
    noImages,
  );
  const images = built.doc.steps
    .flatMap(({ image }) => image ?? [])
    .map((image) => ({
      ...image,
      name: pictureName(image),
      bytes: bytesOf(built, image.name),
      mime: `image/${imageFormat}`,
    }));
  const { doc, guideUpdatedAt, warnings } = built;
  return { job: { title: built.fill(title), doc, guideUpdatedAt, images }, warnings };
}

/** The titles of the guide's folder and its ancestors, outermost first. */
export function folderChain({ folderId }: Pick<Guide, 'folderId'>, folders: readonly Folder[]): string[] {
  const chain: string[] = [];
  const find = (wanted: string | null) => folders.find(({ id }) => id === wanted);
  for (let folder = find(folderId); folder && chain.length < 50; folder = find(folder.parentId))
    chain.unshift(folder.title);
  return chain;
}

/** An update stays where its page is. Choosing the same organization anew hands in its new name. */
function placeFor({ replaceToken, parentId, parentName }: PublishOptions, previous?: PublishedRecord) {
  const { destination } = previous ?? {};
  if (!destination || replaceToken || parentId === destination.parentId) return { parentId, parentName };
  return { parentId: destination.parentId, parentName: destination.parentName };
}

/** Builds the guide's content as an export would, and has the core send it to the target. */
export async function publishGuide(
  guideId: string,
  target: PublishTarget,
  options: PublishOptions = {},
): Promise<PublishResult> {
  const guide = await api.guides.get(guideId);
  if (!guide) throw new Error('This guide no longer exists');
  const { ninjaone } = useSettings.getState().settings.publish;
  const title = options.title?.trim() || guide.title || 'Untitled';
  const record = guide.settings.published[target];
  const mode = options.mode ?? (record && record.id !== options.besidePageId ? 'update' : 'new');
  const previous = mode === 'update' ? record : undefined;
  const ninja =
    target === 'ninjaone'
      ? {
          format: options.format ?? previous?.format ?? ninjaone.format,
          folders: folderChain(guide, await api.folders.list()),
          folder: options.folder ?? previous?.destination?.folder,
          articleStyle: options.articleStyle ?? ninjaone.articleStyle,
        }
      : null;
  const { job, warnings } = await (ninja && ninja.format !== 'article'
    ? fileContent(guideId, title, ninja.format, options)
    : pageContent(guideId, title, target, options));

  options.onProgress?.(`Publishing to ${targetLabel(target)}…`);
  const publishJob: PublishJob = {
    ...job,
    ...ninja,
    target,
    guideId,
    mode,
    recordedId: record?.id ?? '',
    replaceToken: options.replaceToken,
    ...placeFor(options, previous),
    numbering: options.numbering ?? true,
    intro: options.intro ?? true,
  };
  const result = await sendJob(api.publish.publish, publishJob, options.signal);
  const warning = [result.warning ?? [], warnings].flat().join(' ');
  return warning ? { ...result, warning } : result;
}

export async function changedSincePublished(target: PublishTarget): Promise<GuideSummary[]> {
  return (await api.guides.list({ folderId: 'all' })).filter(({ settings, updatedAt }) => {
    const record = settings.published[target];
    return record && updatedAt > record.at;
  });
}
