import { decodeEntities, sanitizeStored } from '../../export/richtext';
import { type AiPrompt, lines } from './prompt';
import { textToHtml } from './text';

/** In the order of the menu. */
export const REWRITE_ACTIONS = [
  {
    action: 'improve',
    label: 'Improve writing',
    instruction: 'Make it clearer and easier to follow, keeping the meaning.',
  },
  {
    action: 'fix',
    label: 'Fix spelling and grammar',
    instruction: 'Fix spelling, grammar and punctuation only. Change nothing else.',
  },
  {
    action: 'shorter',
    label: 'Make shorter',
    instruction: 'Make it noticeably shorter without losing important information.',
  },
  {
    action: 'longer',
    label: 'Add more detail',
    instruction: 'Add helpful detail and context, without inventing features.',
  },
  {
    action: 'simpler',
    label: 'Simplify',
    instruction: 'Use plain, simple words for a non-technical reader.',
  },
  { action: 'friendly', label: 'Friendlier tone', instruction: 'Make the tone warmer and friendlier.' },
  { action: 'formal', label: 'More formal tone', instruction: 'Make the tone more formal and professional.' },
] as const;

export type RewriteAction = (typeof REWRITE_ACTIONS)[number]['action'];

export function rewritePrompt(html: string, action: RewriteAction): AiPrompt {
  return {
    system: lines(
      'You edit text in software how-to guides.',
      REWRITE_ACTIONS.find((row) => row.action === action)!.instruction,
      'Keep the same language. Keep [[placeholders]] and links exactly as they are.',
      'The text is HTML. Reply with only the edited HTML using these tags: p, br, strong, em, u, s, a, ul, ol, li, code. No code fences, no comments.',
    ),
    text: html,
  };
}

export function parseRewriteAnswer(answer: string): string {
  const text = answer
    .replace(/^```(?:html)?\s*/i, '')
    .replace(/```\s*$/, '')
    .trim();
  return /<[a-z].*>/is.test(text) ? sanitizeStored(text) : textToHtml(decodeEntities(text));
}
