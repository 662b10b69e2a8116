import { escapeHtml } from '../../export/richtext';
import { extractJson } from './extractJson';
import { type AiPrompt, lines, styleLine, type WritingStyle } from './prompt';
import { clean, plain } from './text';

export interface SummaryInput {
  title: string;
  /** Descriptions are plain text. */
  steps: { number: string; title: string; description: string }[];
}

export interface SummaryAnswer {
  title: string;
  intro: string;
}

export function summaryPrompt({ title, steps }: SummaryInput, style: WritingStyle): AiPrompt {
  const list = steps.map(
    ({ number, title, description }) =>
      `${number && `${number}. `}${title}${description && ` — ${description}`}`,
  );
  return {
    system: lines(
      'You write the introduction for a step-by-step software guide.',
      styleLine(style),
      'Return a better guide title (at most 70 characters, describes the outcome, e.g. "Set up two-factor sign-in") and an introduction.',
      'The introduction: one short paragraph on what the reader will achieve, then (only if the steps imply any) a "Before you start" list of prerequisites. Plain text; put each list item on its own line starting with "- ".',
      'Reply with only JSON: {"title": "...", "intro": "..."}',
    ),
    text: `Current title: ${title || '(untitled)'}\nSteps:\n${list.length > 0 ? list.join('\n') : '(no steps)'}`,
  };
}

export function parseSummaryAnswer(answer: string): SummaryAnswer {
  const json = extractJson(answer);
  return { title: clean(json.title, 120), intro: plain(json.intro, 4000) };
}

/** Lines become paragraphs, and runs of "- " lines bulleted lists. */
export function introToHtml(text: string): string {
  let html = '';
  let inList = false;
  for (const line of `${text}\n`.split('\n').map((each) => each.trim())) {
    const item = /^[-*•]\s+(.*)/s.exec(line)?.[1];
    if (inList !== (item !== undefined)) html += inList ? '</ul>' : '<ul>';
    inList = item !== undefined;
    if (item !== undefined) html += `<li><p>${escapeHtml(item)}</p></li>`;
    else if (line) html += `<p>${escapeHtml(line)}</p>`;
  }
  return html;
}
