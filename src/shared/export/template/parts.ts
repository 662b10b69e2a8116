import type { Size } from '../../geometry';
import type {
  BandZone,
  PaperSize,
  SectionKind,
  TemplateBand,
  TemplateBody,
  TemplatePage,
  TemplateSection,
  TextLook,
} from '.';

/** The pieces and defaults that page designs are made of. */

/** Portrait, in millimetres. */
export const PAPER_MM: Record<PaperSize, Size> = {
  A4: { width: 210, height: 297 },
  Letter: { width: 215.9, height: 279.4 },
  Legal: { width: 215.9, height: 355.6 },
  A5: { width: 148, height: 210 },
};

/** The paper as it lies on the desk, in millimetres. */
export function pageMm({ size, orientation }: Pick<TemplatePage, 'size' | 'orientation'>): Size {
  const { width, height } = PAPER_MM[size];
  return orientation === 'landscape' ? { width: height, height: width } : { width, height };
}

/** Every section kind in its usual order, with its usual title. */
export const SECTION_LABELS: Record<SectionKind, string> = {
  control: 'Document control',
  toc: 'Table of contents',
  intro: 'Introduction',
  purpose: 'Purpose',
  scope: 'Scope',
  responsibilities: 'Responsibilities',
  definitions: 'Definitions',
  prerequisites: 'Prerequisites',
  steps: 'Steps',
  revisions: 'Revision history',
  signoff: 'Approval',
};

export const SECTION_KINDS = Object.keys(SECTION_LABELS) as SectionKind[];

/** The fonts that designs offer. */
export const FONT_CHOICES: readonly string[] = [
  'Segoe UI',
  'Calibri',
  'Arial',
  'Verdana',
  'Tahoma',
  'Trebuchet MS',
  'Georgia',
  'Cambria',
  'Times New Roman',
  'Garamond',
  'Consolas',
];

/** The keys that designs offer; a guide's own placeholders work too. */
export const TEMPLATE_PLACEHOLDERS: readonly string[] = [
  'Guide_Title',
  'Date',
  'Step_Count',
  'Doc_Number',
  'Revision',
  'Effective_Date',
  'Owner',
  'Approver',
  'Approved_Date',
  'Approval_Status',
  'Department',
  'Company',
];

export function look(font: string, size: number, color = '#0f172a', bold = false, italic = false): TextLook {
  return { font, size, bold, italic, color };
}

export const basePage: TemplatePage = {
  size: 'A4',
  orientation: 'portrait',
  margins: { top: 18, right: 16, bottom: 18, left: 16 },
  background: '',
  border: { style: 'none', width: 1, color: '#334155', inset: 8, radius: 0 },
  watermark: { text: '', color: '#94a3b8', opacity: 0.12, size: 72, angle: -35, placement: 'over' },
};

export const baseBody: TemplateBody = {
  title: look('Segoe UI', 24, '#0f172a', true),
  heading: look('Segoe UI', 16, '#0f172a', true),
  stepTitle: look('Segoe UI', 13, '#0f172a', true),
  text: look('Segoe UI', 10.5, '#334155'),
  accent: '#1f66dd',
  badge: 'circle',
  layout: 'below',
  spacing: 8,
  dividers: false,
  screenshot: { width: 100, border: true, borderColor: '#e2e8f0', radius: 2, shadow: false },
  callouts: 'tinted',
  flow: 'keep-together',
  checkboxes: false,
};

export function band(
  texts: { left?: string; center?: string; right?: string },
  { enabled = true, divider = false } = {},
): TemplateBand {
  const zone = (text = ''): BandZone => ({ text, image: '', imageHeight: 10 });
  return {
    enabled,
    left: zone(texts.left),
    center: zone(texts.center),
    right: zone(texts.right),
    divider,
    look: look('Segoe UI', 8, '#64748b'),
  };
}

/** All sections: those enabled first, in the order given. */
export function sections(enabled: SectionKind[], newPage: SectionKind[] = []): TemplateSection[] {
  const others = SECTION_KINDS.filter((kind) => !enabled.includes(kind));
  return [...enabled, ...others].map((kind) => ({
    kind,
    enabled: enabled.includes(kind),
    title: SECTION_LABELS[kind],
    newPage: newPage.includes(kind),
  }));
}

let elementCount = 0;

/** Passes over the ids in use: a saved design may hold some that this run has yet to give. */
export function newElementId(used: Iterable<string> = []): string {
  const taken = new Set(used);
  do elementCount += 1;
  while (taken.has(`el${elementCount}`));
  return `el${elementCount}`;
}
