import type { ExportDocument } from '../document';
import type { PlaceholderTable } from '../placeholderValues';
import { fillPlaceholders } from '../richtext';
import type { SopInfo } from '../sop';
import type { DocumentTemplate, SectionKind, TemplateSection } from '../template';
import { revisionRows } from './sopTables';

/** The sections whose text the document information holds. */
const TEXT_SECTIONS = [
  'purpose',
  'scope',
  'responsibilities',
  'definitions',
  'prerequisites',
] as const satisfies SectionKind[];

type TextSectionKind = (typeof TEXT_SECTIONS)[number];

export function isTextSection(kind: SectionKind): kind is TextSectionKind {
  return TEXT_SECTIONS.some((text) => text === kind);
}

/** The document information with the placeholders in its sections filled. */
export function fillSections(sop: SopInfo, fill: (text: string) => string): SopInfo {
  return { ...sop, ...Object.fromEntries(TEXT_SECTIONS.map((kind) => [kind, fill(sop[kind])])) };
}

/** The enabled sections that have something to show, in the design's order. */
export function visibleSections(
  design: DocumentTemplate,
  sop: SopInfo,
  doc: ExportDocument,
): TemplateSection[] {
  const hasContent = (kind: SectionKind) => {
    if (isTextSection(kind)) return sop[kind].trim() !== '';
    if (kind === 'intro') return doc.introText.trim() !== '';
    if (kind === 'toc') return doc.steps.length > 1;
    return kind !== 'revisions' || revisionRows(sop).length > 0;
  };
  return design.sections.filter((section) => section.enabled && hasContent(section.kind));
}

/** In a document of nothing but steps, a heading "Steps" would say nothing. */
export function stepsHeading(visible: readonly TemplateSection[]): boolean {
  return visible.some(({ kind }) => kind !== 'intro' && kind !== 'toc' && kind !== 'steps');
}

export function sectionHeading({ title }: TemplateSection, values: PlaceholderTable): string {
  return fillPlaceholders(title, values).trim();
}
