import type { PageBorder, Watermark } from '../pdfSettings';

/** A page design of PDF and Word documents. Colours are texts; an empty one means no colour. */
export interface DocumentTemplate {
  id: string;
  name: string;
  builtIn: boolean;
  version: 1;
  page: TemplatePage;
  cover: TemplateCover;
  header: TemplateBand;
  footer: TemplateBand;
  body: TemplateBody;
  /** Every section kind once, in print order. */
  sections: TemplateSection[];
}

export type PaperSize = 'A4' | 'Letter' | 'Legal' | 'A5';

export interface TemplatePage {
  size: PaperSize;
  orientation: 'portrait' | 'landscape';
  /** Millimetres. */
  margins: { top: number; right: number; bottom: number; left: number };
  background: string;
  border: PageBorder;
  watermark: Watermark;
}

interface TemplateCover {
  enabled: boolean;
  background: string;
  /** Border and watermark also stand on the cover page. */
  pageBorder: boolean;
  /** Later elements are drawn over earlier ones. */
  elements: CoverElement[];
}

export interface TextLook {
  font: string;
  /** Points. */
  size: number;
  bold: boolean;
  italic: boolean;
  color: string;
}

/** The box is in percent of the page's width and height. */
interface Element<Kind extends string> {
  id: string;
  kind: Kind;
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface CoverText extends Element<'text'> {
  text: string;
  look: TextLook;
  align: 'left' | 'center' | 'right';
  valign: 'top' | 'middle' | 'bottom';
  background: string;
  /** Multiple of the font size. */
  lineHeight: number;
}

export interface CoverImage extends Element<'image'> {
  src: string;
  fit: 'contain' | 'cover';
  radius: number;
}

export interface CoverShape extends Element<'shape'> {
  shape: 'rect' | 'ellipse';
  fill: string;
  stroke: string;
  strokeWidth: number;
  radius: number;
  opacity: number;
}

export interface CoverLine extends Element<'line'> {
  stroke: string;
  strokeWidth: number;
  dashed: boolean;
}

export interface CoverTable extends Element<'table'> {
  table: 'control';
  look: TextLook;
  accent: string;
}

export type CoverElement = CoverText | CoverImage | CoverShape | CoverLine | CoverTable;

export interface BandZone {
  text: string;
  image: string;
  /** Millimetres. */
  imageHeight: number;
}

/** The band at the top or bottom of every body page. */
export interface TemplateBand {
  enabled: boolean;
  left: BandZone;
  center: BandZone;
  right: BandZone;
  divider: boolean;
  look: TextLook;
}

export interface TemplateBody {
  title: TextLook;
  heading: TextLook;
  stepTitle: TextLook;
  text: TextLook;
  accent: string;
  badge: 'circle' | 'square' | 'text' | 'none';
  /** Where the picture stands beside the step's text. */
  layout: 'below' | 'right' | 'left';
  /** Millimetres between steps. */
  spacing: number;
  dividers: boolean;
  /** Width in percent of the text's width. */
  screenshot: { width: number; border: boolean; borderColor: string; radius: number; shadow: boolean };
  callouts: 'tinted' | 'outlined' | 'bar';
  flow: 'keep-together' | 'one-per-page' | 'flow';
  checkboxes: boolean;
}

export type SectionKind =
  | 'control'
  | 'toc'
  | 'intro'
  | 'purpose'
  | 'scope'
  | 'responsibilities'
  | 'definitions'
  | 'prerequisites'
  | 'steps'
  | 'revisions'
  | 'signoff';

export interface TemplateSection {
  kind: SectionKind;
  enabled: boolean;
  /** An empty title prints no heading. */
  title: string;
  newPage: boolean;
}
