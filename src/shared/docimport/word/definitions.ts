// The styles and list formats that a Word document's paragraphs refer to.
import { child, childrenNamed, descendants, type XmlElement } from '../xml';

export interface Style {
  /** Null for a style that is no heading although the one it is based on is. */
  heading: number | null | undefined;
  /** Belongs to a table of contents that Word has made itself. */
  contents: boolean;
  caption: boolean;
  numId: string | undefined;
  listLevel: string | undefined;
  hidden: boolean;
  /** Its properties and then those of the styles that it is based on. */
  formats: (XmlElement | undefined)[];
}

/** The `w:val` at the end of a chain of children. */
export const valueAt = (element: XmlElement | undefined, ...path: string[]) =>
  path.reduce(child, element)?.attrs.get('w:val');

/** Undefined when the properties say nothing of the format. */
export function isOn(properties: XmlElement | undefined, format: string): boolean | undefined {
  const setting = child(properties, format);
  return setting && !['0', 'false', 'off'].includes(valueAt(setting) ?? '');
}

function headingLevel(style: XmlElement, name: string): number | null | undefined {
  if (name === 'title') return 0;
  if (name === 'subtitle') return null;
  const builtIn = /^heading\s*(\d)$/.exec(name);
  if (builtIn) return Number(builtIn[1]);
  const outline = valueAt(style, 'w:pPr', 'w:outlineLvl');
  if (outline === undefined) return undefined;
  return Number(outline) < 9 ? Number(outline) + 1 : null;
}

function readStyle(element: XmlElement, base: Style | undefined): Style {
  const name = valueAt(element, 'w:name')?.toLowerCase() ?? '';
  const numbering = child(child(element, 'w:pPr'), 'w:numPr');
  const heading = headingLevel(element, name);
  return {
    heading: heading === undefined ? base?.heading : heading,
    contents: /^toc (?:heading|\d)$/.test(name),
    caption: name === 'caption' || !!base?.caption,
    numId: valueAt(numbering, 'w:numId') ?? base?.numId,
    listLevel: valueAt(numbering, 'w:ilvl') ?? base?.listLevel,
    hidden: isOn(child(element, 'w:rPr'), 'w:vanish') ?? !!base?.hidden,
    formats: [child(element, 'w:rPr'), child(element, 'w:pPr'), ...(base?.formats ?? [])],
  };
}

export function readStyles(root: XmlElement): Map<string | undefined, Style> {
  const elements = new Map(
    descendants(root, 'w:style').map((style) => [style.attrs.get('w:styleId'), style]),
  );
  // It would apply to all text without a style.
  elements.delete(undefined);
  const styles = new Map<string | undefined, Style>();
  function add(id: string | undefined): Style | undefined {
    const element = elements.get(id);
    // Each is taken out once, so that styles based on each other end.
    if (!element || !elements.delete(id)) return styles.get(id);
    const style = readStyle(element, add(valueAt(element, 'w:basedOn')));
    styles.set(id, style);
    return style;
  }
  for (const id of [...elements.keys()]) add(id);
  return styles;
}

const orderedLevels = (definition: XmlElement) =>
  childrenNamed(definition, 'w:lvl').map((level): [number, boolean] => [
    Number(level.attrs.get('w:ilvl') ?? 0),
    !['bullet', 'none'].includes(valueAt(level, 'w:numFmt') ?? 'decimal'),
  ]);

/** Tells whether a level of a numbering is ordered. An unknown one is. */
export function readNumbering(root: XmlElement): (numId: string, level: number) => boolean {
  const abstract = descendants(root, 'w:abstractNum');
  const definitions = new Map(
    abstract.map((one) => {
      const style = valueAt(one, 'w:numStyleLink');
      const source = style && abstract.find((other) => valueAt(other, 'w:styleLink') === style);
      return [one.attrs.get('w:abstractNumId'), orderedLevels(source || one)];
    }),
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
