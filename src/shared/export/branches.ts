import type { ExportBranch, ExportStep } from './document';
import { escapeHtml } from './richtext';

/** Words that lose their capital after "If"; any other may be a name. */
const COMMON_FIRST_WORDS: ReadonlySet<string> = new Set(
  (
    'you your the a an it its there this that these those nothing no something nobody everything all any ' +
    'some we they one both neither either none'
  ).split(' '),
);

/** "You see an error" as "If you see an error". */
export function branchCondition(label: string): string {
  const text = label
    .trim()
    .replace(/^if\s+/i, '')
    .replace(/[,.:]+$/, '');
  const [first = ''] = text.split(/\s/, 1);
  const common = COMMON_FIRST_WORDS.has(first.toLowerCase()) && /^[A-Z][a-z]*$/.test(first);
  return `If ${common ? text[0]!.toLowerCase() + text.slice(1) : text}`;
}

function branchText({ target }: Pick<ExportBranch, 'target'>, name = (title: string) => title): string {
  if (!target) return 'you’re done';
  if (!target.number) return `go to “${name(target.title)}”`;
  return `go to step ${target.number}${target.title ? `: ${name(target.title)}` : ''}`;
}

export function branchSentence(branch: ExportBranch): string {
  return `${branchCondition(branch.label)}, ${branchText(branch)}.`;
}

/** The box of a step's choices; `href` gives the link to a step. */
export function branchesHtml(
  step: Pick<ExportStep, 'branches'>,
  href: (target: { id: string; number: string }) => string,
): string {
  if (step.branches.length === 0) return '';
  const items = step.branches.map((branch) => {
    const text = branchText(branch, (title) => `<bdi>${escapeHtml(title)}</bdi>`);
    const link = branch.target ? `<a href="${escapeHtml(href(branch.target))}">${text}</a>` : text;
    return `<li>${escapeHtml(branchCondition(branch.label))}, ${link}.</li>`;
  });
  return `<div class="branches" dir="auto"><strong>Choose your path</strong><ul>${items.join('')}</ul></div>`;
}
