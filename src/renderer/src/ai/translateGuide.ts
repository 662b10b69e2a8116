import {
  batchSegments,
  parseTranslateAnswer,
  type TranslationSegment,
  translatePrompt,
} from '@shared/ai/prompts';
import { richFromTyped, sanitizeHtml } from '@shared/export/richtext';
import type { Guide, Step } from '@shared/records';
import { ask } from './requests';

interface Translating {
  signal: AbortSignal;
  /** In batches. */
  onProgress: (done: number, total: number) => void;
}

/** Makes a translated copy. After a failure or a cancel no copy is left. */
export async function translateGuide(
  guideId: string,
  target: string,
  { signal, onProgress }: Translating,
): Promise<Guide> {
  const copy = await api.guides.duplicate(guideId);
  try {
    const steps = await unlinkedSteps(copy.id);
    const batches = batchSegments(segmentsOf(copy, steps));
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
    return await writeBack(copy, steps, target, (id, source) => translations.get(id) ?? source);
  } catch (error) {
    await api.guides.delete([copy.id]).catch(() => {});
    throw error;
  }
}

/** A linked copy would get its old language back with the next change of its reusable set. */
async function unlinkedSteps(guideId: string): Promise<Step[]> {
  const steps = await api.steps.list(guideId);
  const inserts = new Set(steps.flatMap(({ settings }) => settings.sharedFrom?.insertId ?? []));
  for (const insertId of inserts) await api.shared.unlink(guideId, insertId);
  return inserts.size > 0 ? api.steps.list(guideId) : steps;
}

function segmentsOf(copy: Guide, steps: Step[]): TranslationSegment[] {
  const texts = (id: string, { title, description }: Pick<Step, 'title' | 'description'>) => [
    { id: `${id}:title`, text: title },
    { id: `${id}:desc`, text: description },
  ];
  const others = [
    { id: 'guide:intro', text: copy.description },
    ...steps.flatMap((step) => [
      ...texts(step.id, step),
      ...step.settings.textBlocks.flatMap((callout) => texts(`${step.id}:block:${callout.id}`, callout)),
    ]),
  ];
  return [
    { id: 'guide:title', text: copy.title.replace(/^Copy of /, '') },
    ...others.filter(({ text }) => text),
  ];
}

/** Callouts may hold plain text, which is escaped when shown: sanitising it would escape it twice. */
const safeCalloutText = (text: string) => (richFromTyped(text) === text ? sanitizeHtml(text) : text);

async function writeBack(
  copy: Guide,
  steps: Step[],
  target: string,
  text: (id: string, source: string) => string,
): Promise<Guide> {
  const guide = await api.guides.update(copy.id, {
    title: `${text('guide:title', copy.title)} (${target})`,
    description: sanitizeHtml(text('guide:intro', copy.description)),
  });
  for (const { id, title, description, settings } of steps) {
    const textBlocks = settings.textBlocks.map((callout) => ({
      ...callout,
      title: text(`${id}:block:${callout.id}:title`, callout.title),
      description: safeCalloutText(text(`${id}:block:${callout.id}:desc`, callout.description)),
    }));
    await api.steps.update(id, {
      title: text(`${id}:title`, title),
      description: sanitizeHtml(text(`${id}:desc`, description)),
      settings: { textBlocks },
    });
  }
  return guide;
}
