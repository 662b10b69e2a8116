import { followText } from '../direction';
import type { ExportDocument } from '../document';
import type { PlaceholderTable } from '../placeholderValues';
import { escapeHtml } from '../richtext';
import type { SopInfo } from '../sop';
import { stepCountText } from '../stepTexts';
import type { SectionKind, TemplateSection } from '../template';
import { bodyCss } from './bodyCss';
import { type ContentsEntry, contentsEntries, contentsHtml } from './contents';
import { isTextSection, sectionHeading, stepsHeading, visibleSections } from './sections';
import {
  controlRows,
  grid,
  keyValueTable,
  REVISION_COLUMNS,
  revisionRows,
  SIGNOFF_COLUMNS,
  signoffRows,
} from './sopTables';
import { type StepsInput, stepsSection } from './steps';
import { textSection } from './textSection';

export interface PrintInput extends StepsInput {
  doc: ExportDocument;
  sop: SopInfo;
  values: PlaceholderTable;
}

/** The page that becomes every page of the PDF but the cover, and what its contents lists. */
export function renderTemplateBody(input: PrintInput): { html: string; contents: ContentsEntry[] } {
  const { doc, template, sop, values } = input;
  const visible = visibleSections(template, sop, doc);
  const contents = contentsEntries(visible, doc, template, values);
  const sectionHtml = sectionWriter(input, contents, stepsHeading(visible));
  const parts = visible.map(sectionHtml);
  if (!template.cover.enabled) {
    parts.unshift(
      `<h1>${escapeHtml(doc.title)}</h1><p class="meta">${escapeHtml(doc.date)} · ${stepCountText(doc)}</p>`,
    );
  }
  const html = `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="generator" content="Dovra">
<title>${escapeHtml(doc.title)}</title>
<style>
${bodyCss(template)}
</style>
</head>
<body>
<main>
${followText(parts.join('\n'))}
</main>
</body>
</html>
`;
  return { html, contents };
}

function sectionWriter(input: PrintInput, contents: ContentsEntry[], stepsHeaded: boolean) {
  const { doc, sop, values, template } = input;

  const contentOf = (kind: Exclude<SectionKind, 'steps'>): string => {
    if (isTextSection(kind)) return textSection(sop[kind]);
    switch (kind) {
      case 'control':
        return keyValueTable('grid kv', controlRows(sop));
      case 'toc':
        return contentsHtml(contents, template);
      case 'intro':
        return doc.introHtml;
      case 'revisions':
        return grid('grid', REVISION_COLUMNS, revisionRows(sop));
      case 'signoff':
        return grid('grid sign', SIGNOFF_COLUMNS, signoffRows(sop));
    }
  };

  return (section: TemplateSection): string => {
    const { kind, newPage } = section;
    const title = sectionHeading(section, values);
    if (kind === 'steps') return stepsSection(doc, stepsHeaded ? title : '', newPage, input);
    const heading = title && `<h2>${escapeHtml(title)}</h2>`;
    const pageBreak = newPage ? ' newpage' : '';
    if (kind === 'toc') {
      return `<nav class="sec toc${pageBreak}" aria-label="Contents">${heading}${contentOf(kind)}</nav>`;
    }
    return `<section id="sec-${kind}" class="sec${pageBreak}">${heading}${contentOf(kind)}</section>`;
  };
}
