import {
  batchSegments,
  parseTranslateAnswer,
  type TranslationSegment,
  translatePrompt,
} from '@shared/ai/prompts';
import { decodeEntities, richFromTyped, sanitizeStored } from '@shared/export/richtext';
import type { CopyTexts } from '@shared/library';
import type { Guide, Step } from '@shared/records';
import { numberedForReaders } from '@shared/stepLinks';
import { ask } from './requests';

interface Translating {
  signal: AbortSignal;
  /** In batches. */
  onProgress: (done: number, total: number) => void;
}

export interface Translation {
  copy: Guide;
  /** How many steps the answers left out, in full or in part. */
  missing: number;
  steps: number;
  /** Whether the introduction is as it was. */
  lacksIntroduction: boolean;
}

/** Makes a translated copy. It comes into the library only when all of it is there. */
export async function translateGuide(
  guideId: string,
  target: string,
  { signal, onProgress }: Translating,
): Promise<Translation> {
  const [guide, steps] = await Promise.all([api.guides.get(guideId), api.steps.list(guideId)]);
  if (!guide) throw new Error('This guide is no longer available.');
  const segments = segmentsOf(guide, steps);
  const batches = batchSegments(segments);
  const translations = new Map<string, string>();
  onProgress(0, batches.length);
  for (const [index, batch] of batches.entries()) {
    const answer = await ask(
      { feature: 'ai.translate', ...translatePrompt(batch, target), maxTokens: 8000 },
      signal,
    );
    for (const [id, text] of parseTranslateAnswer(answer, batch)) translations.set(id, text);
    onProgress(index + 1, batches.length);
  }
  if (segments.every(({ id, text }) => (translations.get(id) ?? text) === text))
    throw new Error('The AI answer held no translation');
  const texts = textsOf(guide, steps, (id, source) => translations.get(id) ?? source);
  const copy = await api.guides.duplicate(guideId, { ...texts, title: `${texts.title} (${target})` });
  const missing = steps.filter((step) => segmentsOfStep(step).some(({ id }) => !translations.has(id)));
  const lacksIntroduction = guide.description !== '' && !translations.has('guide:intro');
  return { copy, missing: missing.length, steps: steps.length, lacksIntroduction };
}

function segmentsOf(guide: Guide, steps: Step[]): TranslationSegment[] {
  const introduction = guide.description ? [{ id: 'guide:intro', text: guide.description }] : [];
  const all = [{ id: 'guide:title', text: guide.title }, ...introduction, ...steps.flatMap(segmentsOfStep)];
  // In another language a link no longer follows its step's number.
  const numbered = numberedForReaders(steps);
  return all.map(({ id, text }) => ({ id, text: numbered(text) }));
}

function segmentsOfStep(step: Step): TranslationSegment[] {
  const texts = (id: string, { title, description }: Pick<Step, 'title' | 'description'>) => [
    { id: `${id}:title`, text: title },
    { id: `${id}:desc`, text: description },
  ];
  const callouts = step.settings.textBlocks.flatMap((callout) =>
    texts(`${step.id}:block:${callout.id}`, callout),
  );
  return [...texts(step.id, step), ...callouts].filter(({ text }) => text);
}

/** Models take some plain texts for HTML. */
const plainLike = (source: string, text: string) =>
  decodeEntities(source) === source ? decodeEntities(text) : text;

/** Callouts may hold plain text, which is escaped when shown: sanitising it would escape it twice. */
function calloutLike(source: string, text: string): string {
  if (richFromTyped(text) === text) return sanitizeStored(text);
  return plainLike(source, source.includes('\n') ? text.replace(/<br ?\/?>\n?/gi, '\n') : text);
}

function textsOf(guide: Guide, steps: Step[], text: (id: string, source: string) => string): CopyTexts {
  const plain = (id: string, source: string) => plainLike(source, text(id, source));
  const rich = (id: string, source: string) => sanitizeStored(text(id, source));
  return {
    title: plain('guide:title', `Copy of ${guide.title}`),
    description: rich('guide:intro', guide.description),
    steps: steps.map(({ id, title, description, settings }) => ({
      id,
      title: plain(`${id}:title`, title),
      description: rich(`${id}:desc`, description),
      textBlocks: settings.textBlocks.map((callout) => {
        const key = `${id}:block:${callout.id}`;
        const { description } = callout;
        return {
          ...callout,
          title: plain(`${key}:title`, callout.title),
          description: calloutLike(description, text(`${key}:desc`, description)),
        };
      }),
    })),
  };
}
