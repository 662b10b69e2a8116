import type { Paragraph, Table } from 'docx';
import { readableOn, WHITE } from '../../colors';
import type { Size } from '../../geometry';
import type { ExportDocument } from '../document';
import type { PictureLookup } from '../picture';
import type { PlaceholderTable } from '../placeholderValues';
import { effectiveMargins } from '../print/bands';
import { safeColor } from '../safeValues';
import type { SopInfo } from '../sop';
import type { DocumentTemplate } from '../template';
import { pageMm } from '../template/parts';
import { hex } from './looks';
import { Media } from './media';

export type Block = Paragraph | Table;

export interface WordContent {
  doc: ExportDocument;
  template: DocumentTemplate;
  sop: SopInfo;
  values: PlaceholderTable;
}

/** What all pieces of one document share. */
export interface WordContext extends WordContent {
  image: PictureLookup;
  accent: string;
  /** The accent as text can be read in it. */
  ink: string;
  /** Millimetres. */
  page: Size;
  /** The page less its margins, in millimetres. */
  usable: Size;
  /** Bookmark names by the steps' anchors ("step-<id>"). */
  bookmarks: ReadonlyMap<string, string>;
  media: Media;
  /** Returns a numbering instance that no list has used. */
  newList(): number;
}

export function wordContext(content: WordContent, image: PictureLookup): WordContext {
  const { doc, template } = content;
  const page = pageMm(template.page);
  const { top, right, bottom, left } = effectiveMargins(template);
  const accent = hex(template.body.accent);
  const paper = safeColor(template.page.background, WHITE);
  let lists = 0;
  return {
    ...content,
    image,
    accent,
    ink: hex(readableOn(`#${accent}`, paper)),
    page,
    usable: { width: page.width - left - right, height: page.height - top - bottom },
    bookmarks: new Map(doc.steps.map(({ id }, at) => [`step-${id}`, `step_${at + 1}`])),
    media: new Media(),
    newList: () => ++lists,
  };
}
