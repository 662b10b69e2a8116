import { Bookmark, type IParagraphOptions, TextRun } from 'docx';
import { inkOn } from '../../colors';
import type { ExportStep } from '../document';
import { stepTitle } from '../stepTexts';
import type { WordContext } from './context';
import { hex, rule, shade } from './looks';
import { isRightToLeft, lineRuns } from './runs';

export function stepHeading(context: WordContext, step: ExportStep, indent: number): IParagraphOptions {
  const { dividers, checkboxes } = context.template.body;
  const checkbox = checkboxes && !step.content ? [new TextRun({ text: '☐  ', color: '64748B' })] : [];
  const children = [...checkbox, ...badge(context, step), ...lineRuns(stepTitle(step))];
  return {
    heading: step.content ? 'Heading1' : step.depth > 0 ? 'Heading3' : 'Heading2',
    indent: indent ? { left: indent } : undefined,
    keepNext: true,
    bidirectional: isRightToLeft(stepTitle(step)),
    border: dividers && !step.content ? { top: rule(4, 'CBD5E1', 8) } : undefined,
    children: [new Bookmark({ id: context.bookmarks.get(`step-${step.id}`)!, children })],
  };
}

function badge({ template: { body }, accent, ink }: WordContext, { number }: ExportStep): TextRun[] {
  if (!number || body.badge === 'none') return [];
  if (body.badge === 'text') return [new TextRun({ text: `${number}. `, color: ink })];
  const plate = { text: ` ${number} `, bold: true, color: hex(inkOn(`#${accent}`)), shading: shade(accent) };
  return [new TextRun(plate), new TextRun('  ')];
}
