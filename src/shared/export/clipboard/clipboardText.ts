import { branchSentence } from '../branches';
import { BLOCK_STYLES } from '../callouts';
import type { ExportCallout, ExportDocument, ExportStep } from '../document';
import { htmlToText } from '../richtext';

export interface ClipboardInput {
  doc: ExportDocument;
  numbering: boolean;
  includeIntro: boolean;
}

const INDENT = '   ';

/** The guide as plain text, with substeps indented. */
export function renderClipboardText({ doc, numbering, includeIntro }: ClipboardInput): string {
  const parts = [
    doc.title,
    includeIntro && doc.introText,
    ...doc.steps.map((step) => stepText(step, numbering)),
  ];
  return `${parts.filter(Boolean).join('\n\n')}\n`;
}

function stepText(step: ExportStep, numbering: boolean): string {
  const indent = INDENT.repeat(Math.min(step.depth, 4));
  const head = `${numbering && step.number ? `${step.number}. ` : ''}${step.title}`.trim();
  const body = [step.text, ...step.blocks.map(calloutText), ...step.branches.map(branchSentence)]
    .flatMap((text) => text.split('\n'))
    .map((line) => line.trim())
    .filter(Boolean);
  const lines = head ? [head, ...body.map((line) => INDENT + line)] : body;
  return lines.map((line) => indent + line).join('\n');
}

function calloutText({ type, title, html }: ExportCallout): string {
  return [title || BLOCK_STYLES[type].label, htmlToText(html)].filter(Boolean).join(': ');
}
