import type { ExportDocument, ExportStep } from '../document';
import type { PlaceholderTable } from '../placeholderValues';
import { escapeHtml } from '../richtext';
import { stepTitle } from '../stepTexts';
import type { DocumentTemplate, TemplateSection } from '../template';
import { sectionHeading, stepsHeading } from './sections';

export interface ContentsEntry {
  /** Id of the element that the entry leads to. */
  target: string;
  number: string;
  title: string;
  depth: number;
  /** A section of the design, not a step. */
  section: boolean;
  /** The text of its heading in the printed file's outline. */
  heading: string;
}

/** The step's heading as the outline of the printed file has it. */
function stepHeading(step: ExportStep, design: DocumentTemplate): string {
  const number = design.body.badge === 'text' && step.number ? `${step.number}. ` : '';
  return number + stepTitle(step);
}

/** What the contents lists: everything after it. */
export function contentsEntries(
  visible: readonly TemplateSection[],
  doc: ExportDocument,
  design: DocumentTemplate,
  values: PlaceholderTable,
): ContentsEntry[] {
  const toc = visible.findIndex(({ kind }) => kind === 'toc');
  if (toc < 0) return [];
  const nested = stepsHeading(visible);
  const sectionEntry = (section: TemplateSection): ContentsEntry => {
    const title = sectionHeading(section, values);
    return { target: `sec-${section.kind}`, number: '', title, depth: 0, section: true, heading: title };
  };
  const stepEntries = () =>
    doc.steps
      .filter((step) => step.title || step.number)
      .map((step) => ({
        target: `step-${step.id}`,
        number: step.number,
        title: step.title || 'Untitled step',
        depth: step.depth + (nested ? 1 : 0),
        section: false,
        heading: stepHeading(step, design),
      }));

  return visible.slice(toc + 1).flatMap((section) => {
    const entry = sectionEntry(section);
    if (section.kind === 'steps') return nested ? [entry, ...stepEntries()] : stepEntries();
    return section.kind !== 'control' && entry.title ? [entry] : [];
  });
}

/** The page slots hold a placeholder until the pages are known. */
export function contentsHtml(entries: readonly ContentsEntry[], design: DocumentTemplate): string {
  const items = entries.map(({ target, number, title, depth, section }, at) => {
    const shownNumber =
      number && design.body.badge !== 'none' ? `<span class="toc-num">${escapeHtml(number)}</span>` : '';
    return (
      `<li${section ? ' class="toc-section"' : ''} style="margin-inline-start: ${Math.min(depth, 4) * 5}mm"><a href="#${escapeHtml(target)}">` +
      `<span class="toc-title">${shownNumber}<bdi>${escapeHtml(title)}</bdi></span>` +
      `<span class="toc-leader"></span><span class="toc-page" data-n="${at}">00</span></a></li>`
    );
  });
  return `<ol>${items.join('\n')}</ol>`;
}
