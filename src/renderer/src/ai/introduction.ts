import {
  introToHtml,
  parseSummaryAnswer,
  type SummaryAnswer,
  type SummaryInput,
  summaryPrompt,
} from '@shared/ai/prompts';
import { htmlToText, sanitizeStored } from '@shared/export/richtext';
import { cutText } from '@shared/json';
import type { Guide, Step } from '@shared/records';
import { numberedForReaders, readersNumbers } from '@shared/stepLinks';
import { useSettings } from '@/stores/settings';
import { ask, readSteps } from './requests';

type StepText = SummaryInput['steps'][number];

const DESCRIPTION_CHARACTERS = 300;

export const INTRO_NOTE =
  'Lines starting with “- ” become a bulleted list. This replaces the current title and introduction.';

/** The introduction as it can be edited. */
const introOf = ({ description }: Guide, steps: readonly Step[]) =>
  htmlToText(numberedForReaders(steps)(description))
    .replace(/\n+(?=• )/g, '\n')
    .replace(/^• /gm, '- ');

/** `written` are texts that the steps don't have yet, as plain text. */
export async function writeIntroduction(
  guide: Guide,
  all: readonly Step[],
  signal: AbortSignal,
  written?: ReadonlyMap<string, Pick<StepText, 'title' | 'description'>>,
): Promise<SummaryAnswer> {
  // The introduction may name steps, so it goes by what readers will see.
  const { steps: whole, names } = await readSteps(guide.id, signal);
  const numbers = readersNumbers(whole);
  const numbered = numberedForReaders(whole);
  const steps = all.flatMap(({ id, title, description }): StepText[] => {
    const number = numbers.get(id);
    if (number === undefined) return [];
    const texts = written?.get(id) ?? { title, description: htmlToText(numbered(description)) };
    const short = cutText(names.hide(texts.description, id), DESCRIPTION_CHARACTERS);
    return [{ number, title: names.hide(texts.title, id), description: short }];
  });
  const prompt = summaryPrompt({ title: names.hide(guide.title), steps }, useSettings.getState().settings.ai);
  const answer = parseSummaryAnswer(await ask({ feature: 'ai.summary', ...prompt, maxTokens: 800 }, signal));
  return {
    title: names.restore(answer.title, guide.title) || guide.title,
    intro: names.restore(answer.intro, '') || introOf(guide, whole),
  };
}

export async function applyIntroduction(guide: Guide, { title, intro }: SummaryAnswer): Promise<Guide> {
  const present = introOf(guide, await api.steps.list(guide.id));
  return api.guides.update(guide.id, {
    title: title.trim() || guide.title,
    // Plain text would cost an unchanged introduction its formatting.
    ...(intro !== present && { description: sanitizeStored(introToHtml(intro)) }),
  });
}
