import {
  introToHtml,
  parseSummaryAnswer,
  type SummaryAnswer,
  type SummaryInput,
  summaryPrompt,
} from '@shared/ai/prompts';
import { htmlToText } from '@shared/export/richtext';
import { cutText } from '@shared/json';
import type { Guide } from '@shared/records';
import { useSettings } from '@/stores/settings';
import { ask } from './requests';

const DESCRIPTION_CHARACTERS = 300;

export const INTRO_NOTE =
  'Lines starting with “- ” become a bulleted list. This replaces the current title and introduction.';

/** The introduction as it can be edited. */
const introOf = ({ description }: Guide) =>
  htmlToText(description)
    .replace(/\n+(?=• )/g, '\n')
    .replace(/^• /gm, '- ');

export async function writeIntroduction(
  guide: Guide,
  all: SummaryInput['steps'],
  signal: AbortSignal,
): Promise<SummaryAnswer> {
  const steps = all.map((step) => ({
    ...step,
    description: cutText(step.description, DESCRIPTION_CHARACTERS),
  }));
  const prompt = summaryPrompt({ title: guide.title, steps }, useSettings.getState().settings.ai);
  const answer = parseSummaryAnswer(await ask({ feature: 'ai.summary', ...prompt, maxTokens: 800 }, signal));
  return { title: answer.title || guide.title, intro: answer.intro || introOf(guide) };
}

export function applyIntroduction(guide: Guide, { title, intro }: SummaryAnswer): Promise<Guide> {
  return api.guides.update(guide.id, {
    title: title.trim() || guide.title,
    // Plain text would cost an unchanged introduction its formatting.
    ...(intro !== introOf(guide) && { description: introToHtml(intro) }),
  });
}
