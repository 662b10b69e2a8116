import type { IParagraphOptions } from 'docx';
import { branchSentence } from '../branches';
import { BLOCK_STYLES } from '../callouts';
import type { ExportCallout, ExportStep } from '../document';
import { htmlToBlocks } from '../richtext';
import type { WordContext } from './context';
import { allSides, hex, rule, shade } from './looks';
import { isBlockRightToLeft, isRightToLeft, lineRuns, runs } from './runs';

/** Twips around a box. */
const GAP = 120;

/** Twips for the line at the right, which a table cell would clip. */
const BORDER = 20;

/** Word joins paragraphs with equal borders and indents into one box. */
function box(lines: IParagraphOptions[], look: IParagraphOptions, indent: number): IParagraphOptions[] {
  return lines.map((line, at) => ({
    ...look,
    ...line,
    indent: { left: indent + GAP, right: GAP + BORDER, ...line.indent },
    spacing: { before: at === 0 ? GAP : undefined, after: at === lines.length - 1 ? GAP : undefined },
  }));
}

export function callout(
  context: WordContext,
  { type, title, html }: ExportCallout,
  indent: number,
): IParagraphOptions[] {
  const style = context.template.body.callouts;
  const colors = BLOCK_STYLES[type];
  const edge = hex(colors.border);
  const ink = style === 'tinted' ? hex(colors.text) : undefined;
  const label = title || colors.label;
  const lines: IParagraphOptions[] = htmlToBlocks(html).map((block) => ({
    children: runs(context, block.runs, ink),
    bidirectional: isBlockRightToLeft(block),
  }));
  if (label)
    lines.unshift({
      keepNext: true,
      children: lineRuns(label, { bold: true, color: ink ?? edge }),
      // A label of ours stands where the text begins.
      bidirectional: title ? isRightToLeft(title) : lines[0]?.bidirectional,
    });
  const look = {
    border: style === 'outlined' ? allSides(rule(6, edge, 6)) : { left: rule(24, edge, 6) },
    shading: style === 'tinted' ? shade(hex(colors.bg)) : undefined,
  };
  return box(lines, look, indent);
}

export function choices(context: WordContext, { branches }: ExportStep, indent: number): IParagraphOptions[] {
  if (branches.length === 0) return [];
  const items = branches.map(
    (branch): IParagraphOptions => ({
      children: lineRuns(branchSentence(branch)),
      bullet: { level: 0 },
      // A hanging bullet would push the bar out of line.
      indent: { hanging: 0 },
      leftTabStop: indent + GAP + 260,
    }),
  );
  const label = { keepNext: true, children: lineRuns('Choose your path', { bold: true }) };
  return box([label, ...items], { border: { left: rule(24, context.accent, 6) } }, indent);
}
