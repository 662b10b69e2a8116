export interface PageBorder {
  style: 'none' | 'solid' | 'double' | 'dashed' | 'dotted';
  /** Points. */
  width: number;
  color: string;
  /** Millimetres from the edge of the paper. */
  inset: number;
  /** Millimetres. */
  radius: number;
}

export interface Watermark {
  text: string;
  color: string;
  opacity: number;
  /** Points. */
  size: number;
  /** Degrees, clockwise. */
  angle: number;
  placement: 'over' | 'behind';
}

/** What the core draws on pages that are already printed. */
export interface PdfDecoration {
  background: string;
  border: PageBorder | null;
  watermark: Watermark | null;
  onCover: boolean;
}

/** How one job is printed. Lengths in inches. */
export interface PdfSettings {
  pageSize: { width: number; height: number };
  landscape: boolean;
  header: string;
  footer: string;
  displayHeaderFooter: boolean;
  margins?: { top: number; bottom: number; left: number; right: number };
  decoration?: PdfDecoration;
  /** The headings that the contents points to, in its order. */
  tocTitles?: string[];
  /** For each of them the named destination that it leads to. Titles repeat; these do not. */
  tocTargets?: string[];
  /** Relative path of the cover page's document within the job. */
  cover?: string;
}

/** The margins of a job that brings none. */
export function pdfTemplateMargins({
  displayHeaderFooter,
}: PdfSettings): NonNullable<PdfSettings['margins']> {
  const edge = displayHeaderFooter ? 0.7 : 0.5;
  return { top: edge, bottom: edge, left: 0.6, right: 0.6 };
}
