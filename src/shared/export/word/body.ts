import { Bookmark, Paragraph, TextRun } from 'docx';
import { pageStarts } from '../headings';
import { isTextSection, sectionHeading, stepsHeading, visibleSections } from '../print/sections';
import {
  controlRows,
  REVISION_COLUMNS,
  revisionRows,
  SIGNOFF_COLUMNS,
  signoffRows,
} from '../print/sopTables';
import { textLines } from '../print/textSection';
import { htmlToBlocks } from '../richtext';
import { stepCountText } from '../stepTexts';
import type { SectionKind, TemplateSection } from '../template';
import { blockParagraphs } from './blockParagraphs';
import { contents } from './contents';
import type { Block, WordContext } from './context';
import { tint } from './looks';
import { isRightToLeft, lineRuns } from './runs';
import { stepParagraphs } from './stepParagraphs';
import { BULLETS } from './styles';
import { gap, grid, keyValue } from './tables';
import { half, tw } from './units';

/** Everything after the cover. */
export function bodyBlocks(context: WordContext): Block[] {
  const { template, sop, doc } = context;
  const visible = visibleSections(template, sop, doc);
  const sections = visible.flatMap((section) => {
    const { kind } = section;
    if (kind === 'steps') return steps(context, section, stepsHeading(visible));
    const blocks = kind === 'toc' ? contents(context, visible) : sectionBlocks(context, kind);
    return [...heading(context, section), ...blocks];
  });
  const blocks = template.cover.enabled ? sections : [...titleBlock(context), ...sections];
  return blocks.length > 0 ? blocks : [new Paragraph({})];
}

function titleBlock({ doc, template }: WordContext): Paragraph[] {
  const size = half(Math.max(7, template.body.text.size - 1.5));
  const meta = new TextRun({ text: `${doc.date} · ${stepCountText(doc)}`, color: '64748B', size });
  return [
    new Paragraph({
      heading: 'Title',
      bidirectional: isRightToLeft(doc.title),
      children: lineRuns(doc.title),
    }),
    new Paragraph({ spacing: { after: 360 }, children: [meta] }),
  ];
}

function heading({ values }: WordContext, section: TemplateSection): Paragraph[] {
  const title = sectionHeading(section, values);
  if (!title) return [];
  const children = [new Bookmark({ id: `sec_${section.kind}`, children: [new TextRun(title)] })];
  return [new Paragraph({ heading: 'Heading1', pageBreakBefore: section.newPage, keepNext: true, children })];
}

function sectionBlocks(context: WordContext, kind: Exclude<SectionKind, 'steps' | 'toc'>): Block[] {
  const { doc, sop, usable, accent } = context;
  if (isTextSection(kind)) {
    return textLines(sop[kind]).map(({ text, bullet }) => {
      const numbering = bullet ? { reference: BULLETS, level: 0 } : undefined;
      return new Paragraph({
        bidirectional: isRightToLeft(text),
        children: lineRuns(text),
        numbering,
        spacing: { after: 80 },
      });
    });
  }
  switch (kind) {
    case 'intro':
      return blockParagraphs(context, htmlToBlocks(doc.introHtml)).map((look) => new Paragraph(look));
    case 'control':
      return [keyValue(controlRows(sop), tw(usable.width), { fill: tint(accent, 0.9) }), gap(120)];
    case 'revisions':
      return [grid(context, REVISION_COLUMNS, revisionRows(sop)), gap(120)];
    case 'signoff':
      return [grid(context, SIGNOFF_COLUMNS, signoffRows(sop), tw(13)), gap(120)];
  }
}

function steps(context: WordContext, section: TemplateSection, headed: boolean): Block[] {
  const { doc, template } = context;
  const starts = pageStarts(doc.steps, template.body.flow);
  const newPage = section.newPage || (doc.steps[0] !== undefined && starts.has(doc.steps[0]));
  const head = headed ? heading(context, { ...section, newPage }) : [];
  const blocks = doc.steps.flatMap((step, at) =>
    stepParagraphs(context, at, at === 0 ? newPage && head.length === 0 : starts.has(step)),
  );
  return [...head, ...blocks];
}
