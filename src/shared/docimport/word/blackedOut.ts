// Tells text that can't be read in its document, because it is black on black.
import { contrast } from '../../colors';
import { child, type XmlElement } from '../xml';
import { valueAt } from './definitions';

/** Or so dark that the two can't be told apart. */
const isBlack = (color: string | undefined) => !!color && contrast(`#${color}`, '#000000') < 1.5;

/** Undefined where nothing is filled. */
function fillOf(shading: XmlElement | undefined): string | undefined {
  const isSolid = valueAt(shading) === 'solid';
  const color = shading?.attrs.get(isSolid ? 'w:color' : 'w:fill');
  return color === 'auto' ? (isSolid ? '000000' : undefined) : color;
}

/** `formats` are the properties that apply to a text, from its own to those of the table cell around it. */
export function isBlackedOut(formats: (XmlElement | undefined)[]): boolean {
  const first = (name: string) =>
    valueAt(
      formats.find((one) => child(one, name)),
      name,
    );
  const isShaded = isBlack(formats.map((one) => fillOf(child(one, 'w:shd'))).find(Boolean));
  const highlight = first('w:highlight') ?? 'none';
  const color = first('w:color') ?? 'auto';
  // Word turns text of no given colour white on dark shading, but not under its highlighter.
  const isInkBlack = color === 'auto' ? !isShaded : isBlack(color);
  return isInkBlack && (highlight === 'none' ? isShaded : highlight === 'black');
}
