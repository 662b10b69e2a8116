// The styles and list formats that a Word document's paragraphs refer to.
import { child, childrenNamed, descendants, type XmlElement } from '../xml';

export interface Style {
  heading: number | undefined;
  /** Belongs to a table of contents that Word has made itself. */
  contents: boolean;
  caption: boolean;
  numId: string | undefined;
}

/** The `w:val` at the end of a chain of children. */
export const valueAt = (element: XmlElement | undefined, ...path: string[]) =>
  path.reduce(child, element)?.attrs.get('w:val');

function headingLevel(style: XmlElement): number | undefined {
  const name = valueAt(style, 'w:name')?.toLowerCase() ?? '';
  if (name === 'title') return 0;
  const builtIn = /^heading\s*(\d)$/.exec(name);
  if (builtIn) return Number(builtIn[1]);
  const outline = Number(valueAt(style, 'w:pPr', 'w:outlineLvl'));
  return outline < 9 ? outline + 1 : undefined;
}

export function readStyles(root: XmlElement): Map<string | undefined, Style> {
  return new Map(
    descendants(root, 'w:style').map((style) => [
      style.attrs.get('w:styleId'),
      {
        heading: headingLevel(style),
        contents: /^toc (?:heading|\d)$/i.test(valueAt(style, 'w:name') ?? ''),
        caption: valueAt(style, 'w:name')?.toLowerCase() === 'caption',
        numId: valueAt(style, 'w:pPr', 'w:numPr', 'w:numId'),
      },
    ]),
  );
}

const orderedLevels = (definition: XmlElement) =>
  childrenNamed(definition, 'w:lvl').map((level): [number, boolean] => [
    Number(level.attrs.get('w:ilvl') ?? 0),
    !['bullet', 'none'].includes(valueAt(level, 'w:numFmt') ?? 'decimal'),
  ]);

/** Tells whether a level of a numbering is ordered. An unknown one is. */
export function readNumbering(root: XmlElement): (numId: string, level: number) => boolean {
  const definitions = new Map(
    descendants(root, 'w:abstractNum').map((one) => [one.attrs.get('w:abstractNumId'), orderedLevels(one)]),
  );
  const numberings = new Map(
    descendants(root, 'w:num').map((one) => [
      one.attrs.get('w:numId'),
      new Map([
        ...(definitions.get(valueAt(one, 'w:abstractNumId')) ?? []),
        // A list may redefine single levels.
        ...childrenNamed(one, 'w:lvlOverride').flatMap(orderedLevels),
      ]),
    ]),
  );
  return (numId, level) => numberings.get(numId)?.get(level) ?? true;
}
