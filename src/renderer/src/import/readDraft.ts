import { stepTitle } from '@shared/capture/stepTitles';
import type { ImportedImage, VideoTiming } from '@shared/docimport/document';
import { baseName, documentKind, NOT_A_DOCUMENT } from '@shared/docimport/documentFiles';
import { draftStep, type ImportDraft } from '@shared/docimport/draft';
import { draftFromDocument } from '@shared/docimport/draftFromDocument';
import { frameTimes, stepClicks } from '@shared/docimport/video/clickSteps';
import { defaultSceneOptions } from '@shared/docimport/video/scenes';
import { useSettings } from '@/stores/settings';
import type { DocumentSource } from './documentSource';
import type { OnProgress } from './readers/progress';
import { readVideo } from './readers/readVideo';
import { readWord } from './readers/readWord';

export const SENSITIVITY = [
  { label: 'Fewer steps (big changes only)', threshold: 0.06 },
  { label: 'Normal', threshold: defaultSceneOptions.threshold },
  { label: 'More steps (small changes too)', threshold: 0.006 },
];

export type ImportMode = 'document' | 'scenes' | 'clicks';

export interface FoundDraft {
  draft: ImportDraft;
  images: ImportedImage[];
  leftOut?: string | undefined;
  timing?: VideoTiming;
}

interface Reading {
  source: DocumentSource;
  bytes: Uint8Array;
  sensitivity: number;
  onProgress: OnProgress;
  signal: AbortSignal;
}

export function importMode({ name, clicks }: DocumentSource): ImportMode {
  if (documentKind(name) !== 'video') return 'document';
  return clicks && stepClicks(clicks.clicks).length ? 'clicks' : 'scenes';
}

async function fromDocument({ source, bytes, onProgress, signal }: Reading): Promise<FoundDraft> {
  const kind = documentKind(source.name);
  if (!kind) throw new Error(NOT_A_DOCUMENT);
  const document =
    kind === 'pdf'
      ? await (await import('./readers/readPdf')).readPdf(bytes, onProgress, signal)
      : await readWord(bytes);
  const { images, leftOut } = document;
  return { draft: draftFromDocument(document, baseName(source.name)), images, leftOut };
}

async function fromScenes({ source, bytes, sensitivity, onProgress, signal }: Reading): Promise<FoundDraft> {
  const options = { ...defaultSceneOptions, threshold: SENSITIVITY[sensitivity]!.threshold };
  const { images, video } = await readVideo(bytes, source.mime, options, onProgress, signal);
  const steps = images.map((_, image) => draftStep({ image }));
  return { draft: { title: baseName(source.name), introHtml: '', steps }, images, timing: video };
}

async function fromClicks({ source, bytes, onProgress, signal }: Reading): Promise<FoundDraft> {
  const log = source.clicks!;
  const clicks = stepClicks(log.clicks);
  const at = frameTimes(clicks, log.duration);
  const { images, video } = await readVideo(bytes, source.mime, undefined, onProgress, signal, at);
  const { autoTitles } = useSettings.getState().settings.capture;
  const steps = clicks.map(({ t, button, ...click }, image) =>
    draftStep({ title: stepTitle(autoTitles, click.element?.name, button), image, click }),
  );
  const timing = { times: clicks.map(({ t }) => t), duration: video.duration };
  return { draft: { title: baseName(source.name), introHtml: '', steps }, images, timing };
}

export async function readDraft(reading: Reading): Promise<FoundDraft> {
  const mode = importMode(reading.source);
  const found = await { document: fromDocument, scenes: fromScenes, clicks: fromClicks }[mode](reading);
  if (found.draft.steps.length) return found;
  throw new Error(
    mode === 'document'
      ? 'No steps were found in this document.'
      : 'No screens were found in this recording.',
  );
}
