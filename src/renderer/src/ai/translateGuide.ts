import {
  batchSegments,
  parseTranslateAnswer,
  type TranslationSegment,
  translatePrompt,
} from '@shared/ai/prompts';
import { richFromTyped, sanitizeHtml } from '@shared/export/richtext';
import type { CopyTexts } from '@shared/library';
import type { Guide, Step } from '@shared/records';
import { ask } from './requests';

interface Translating {
  signal: AbortSignal;
  /** In batches. */
  onProgress: (done: number, total: number) => void;
}

/** Makes a translated copy. It comes into the library only when all of it is there. */
export async function translateGuide(
  guideId: string,
  target: string,
  { signal, onProgress }: Translating,
): Promise<Guide> {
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
  return api.guides.duplicate(guideId, { ...texts, title: `${texts.title} (${target})` });
}

function segmentsOf(guide: Guide, steps: Step[]): TranslationSegment[] {
  const texts = (id: string, { title, description }: Pick<Step, 'title' | 'description'>) => [
    { id: `${id}:title`, text: title },
    { id: `${id}:desc`, text: description },
  ];
  const others = [
    { id: 'guide:intro', text: guide.description },
    ...steps.flatMap((step) => [
      ...texts(step.id, step),
      ...step.settings.textBlocks.flatMap((callout) => texts(`${step.id}:block:${callout.id}`, callout)),
    ]),
  ];
  return [{ id: 'guide:title', text: guide.title }, ...others.filter(({ text }) => text)];
}

/** Callouts may hold plain text, which is escaped when shown: sanitising it would escape it twice. */
const safeCalloutText = (text: string) => (richFromTyped(text) === text ? sanitizeHtml(text) : text);

function textsOf(guide: Guide, steps: Step[], text: (id: string, source: string) => string): CopyTexts {
  return {
    title: text('guide:title', `Copy of ${guide.title}`),
    description: sanitizeHtml(text('guide:intro', guide.description)),
    steps: steps.map(({ id, title, description, settings }) => ({
      id,
      title: text(`${id}:title`, title),
      description: sanitizeHtml(text(`${id}:desc`, description)),
      textBlocks: settings.textBlocks.map((callout) => ({
        ...callout,
        title: text(`${id}:block:${callout.id}:title`, callout.title),
        description: safeCalloutText(text(`${id}:block:${callout.id}:desc`, callout.description)),
      })),
    })),
  };
}
