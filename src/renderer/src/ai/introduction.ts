import {
  introToHtml,
  parseSummaryAnswer,
  type SummaryAnswer,
  type SummaryInput,
  summaryPrompt,
} from '@shared/ai/prompts';
import { lacksName, titleForAi } from '@shared/capture/forOthers';
import { htmlToText, sanitizeStored } from '@shared/export/richtext';
import { cutText } from '@shared/json';
import type { Guide, Step } from '@shared/records';
import { numberedForReaders, readersNumbers } from '@shared/stepLinks';
import { useSettings } from '@/stores/settings';
import { ask, scannedSteps } from './requests';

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
  const whole = await scannedSteps(guide.id, { signal });
  const byId = new Map(whole.map((step) => [step.id, step]));
  const numbers = readersNumbers(whole);
  const numbered = numberedForReaders(whole);
  const steps = all.flatMap(({ id }): StepText[] => {
    const [step, number] = [byId.get(id), numbers.get(id)];
    if (!step || number === undefined) return [];
    const { title = step.title, description = htmlToText(numbered(step.description)) } =
      written?.get(id) ?? {};
    const short = cutText(description, DESCRIPTION_CHARACTERS);
    return [{ number, title: titleForAi({ ...step, title }), description: short }];
  });
  const prompt = summaryPrompt({ title: guide.title, steps }, useSettings.getState().settings.ai);
  const { title, intro } = parseSummaryAnswer(
    await ask({ feature: 'ai.summary', ...prompt, maxTokens: 800 }, signal),
  );
  return {
    title: title && !lacksName(title) ? title : guide.title,
    intro: intro || introOf(guide, whole),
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
