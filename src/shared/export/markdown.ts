import type { BlockType } from '../records';
import { branchSentence } from './branches';
import type { ExportCallout, ExportDocument, ExportImageRef, ExportStep } from './document';
import type { ExportOptions } from './options';
import { escapeInline } from './richtext';
import { stepParts } from './stepParts';
import { stepTitle } from './stepTexts';

interface MarkdownInput {
  doc: ExportDocument;
  options: Pick<ExportOptions, 'includeIntro' | 'toc' | 'numbering' | 'checkboxes' | 'markdownCallouts'>;
  /** The address written for a picture. */
  imageRef(image: ExportImageRef): string;
}

/** The guide as one Markdown file. */
export function renderMarkdown(input: MarkdownInput): string {
  const { doc, options } = input;
  const parts = [
    `# ${escapeInline(doc.title)}`,
    options.includeIntro ? doc.introMarkdown : '',
    options.toc && doc.steps.length > 1 ? contents(input) : '',
    ...doc.steps.flatMap((step) => stepMarkdown(step, input)),
  ];
  return `${parts.filter(Boolean).join('\n\n')}\n`;
}

function anchor({ id }: ExportStep): string {
  return `step-${encodeURIComponent(id)}`;
}

function numberOf({ number }: ExportStep, { options }: MarkdownInput): string {
  return options.numbering && number ? `${number}. ` : '';
}

function contents(input: MarkdownInput): string {
  return input.doc.steps
    .filter((step) => step.title || step.number)
    .map((step) => {
      const indent = '  '.repeat(Math.min(step.depth, 4));
      return `${indent}- ${numberOf(step, input)}[${escapeInline(stepTitle(step))}](#${anchor(step)})`;
    })
    .join('\n');
}

function stepMarkdown(step: ExportStep, input: MarkdownInput): string[] {
  const { options, imageRef } = input;
  const marks = '#'.repeat(step.content ? 2 : Math.min(6, 2 + step.depth));
  const task = options.checkboxes && !step.content ? '[ ] ' : '';
  const heading = `${marks} ${task}${numberOf(step, input)}${escapeInline(stepTitle(step))}`.trimEnd();
  const choices = step.branches.map((branch) => `- ${escapeInline(branchSentence(branch))}`);
  return stepParts(step, {
    callout: (block) => callout(block, options.markdownCallouts),
    heading: () => (options.toc ? `<a id="${anchor(step)}"></a>\n\n${heading}` : heading),
    text: () => step.markdown,
    picture: () => (step.image ? `![${escapeInline(step.alt)}](${imageRef(step.image)})` : ''),
    choices: () => (choices.length > 0 ? `**Choose your path**\n\n${choices.join('\n')}` : ''),
  }).flat();
}

const ALERT: Record<BlockType, string> = {
  info: 'NOTE',
  warning: 'WARNING',
  success: 'TIP',
  error: 'CAUTION',
  dark: 'IMPORTANT',
};

function callout(
  { type, title, markdown }: ExportCallout,
  style: ExportOptions['markdownCallouts'] = 'github',
): string {
  const keyword = ALERT[type];
  const body = [title && `**${escapeInline(title)}**`, markdown].filter(Boolean).join('\n\n');
  const lines = body.split('\n').map((line) => (line ? `> ${line}` : '>'));
  return [style === 'plain' ? `> **${keyword}**` : `> [!${keyword}]`, ...lines].join('\n');
}
