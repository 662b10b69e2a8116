import { objectsIn } from '../../json';
import { extractJson } from './extractJson';
import { type AiPrompt, lines } from './prompt';

export interface TranslationSegment {
  id: string;
  /** Plain text or description HTML. */
  text: string;
}

export function translatePrompt(segments: readonly TranslationSegment[], target: string): AiPrompt {
  return {
    system: lines(
      `You translate software how-to guides into ${target}.`,
      'You get a JSON array of {"id", "text"} items. Translate each text. Some texts are HTML: keep every tag and attribute exactly, translate only the words.',
      'Leave [[placeholders]], on-screen labels that are product names, web addresses and code unchanged. Translate quoted button and menu labels only where the program would show them translated; when unsure, leave them as they are.',
      'Reply with only a JSON array of {"id", "text"} with the same ids, in the same order.',
    ),
    text: JSON.stringify(segments.map(({ id, text }) => ({ id, text }))),
  };
}

/** By segment id. A translation that is empty or lost a placeholder counts as none. */
export function parseTranslateAnswer(
  answer: string,
  segments: readonly TranslationSegment[],
): Map<string, string> {
  const json = extractJson(answer);
  if (!Array.isArray(json)) throw new Error('The AI answer was not a list');
  const translations = new Map<string, string>();
  for (const { id, text } of objectsIn(json)) {
    const source = segments.find((segment) => segment.id === id);
    if (!source || typeof text !== 'string' || !text.trim()) continue;
    const tokens = source.text.match(/\[\[[\w-]+\]\]/g) ?? [];
    if (tokens.every((token) => text.includes(token))) translations.set(source.id, text);
  }
  return translations;
}

export function batchSegments(
  segments: readonly TranslationSegment[],
  maxChars = 6000,
  maxItems = 40,
): TranslationSegment[][] {
  const batches: TranslationSegment[][] = [];
  let length = 0;
  for (const segment of segments) {
    const batch = batches.at(-1);
    length += segment.text.length;
    if (batch && length <= maxChars && batch.length < maxItems) batch.push(segment);
    else {
      batches.push([segment]);
      length = segment.text.length;
    }
  }
  return batches;
}
