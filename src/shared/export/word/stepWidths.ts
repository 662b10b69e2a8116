import type { ExportStep } from '../document';
import type { WordContext } from './context';
import { TW_MM, tw } from './units';

const INDENT_PER_LEVEL = 454;

/**
 * The step's indent and the widths of its text and its picture side by side, in twips, and the greatest width of its
 * picture in millimetres.
 */
export function stepWidths({ usable, template }: WordContext, { content, depth }: ExportStep) {
  const { layout, screenshot } = template.body;
  const indent = content ? 0 : Math.min(depth, 4) * INDENT_PER_LEVEL;
  const width = tw(usable.width) - indent;
  const textColumn = Math.round(width * 0.42);
  const pictureColumn = width - textColumn;
  const widestPicture =
    layout === 'below'
      ? (usable.width * screenshot.width) / 100 - indent / TW_MM
      : (pictureColumn / TW_MM) * 0.98;
  return { indent, textColumn, pictureColumn, widestPicture };
}
