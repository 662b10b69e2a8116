// The shapes that are grouped with a picture and hide a part of it.
import type { Rect } from '../../geometry';
import { rectsIntersect } from '../../rects';
import type { Cover } from '../document';
import { child, descendants, isElement, type XmlElement } from '../xml';

export interface Covers {
  /** By the element of the picture that they lie on. */
  over: Map<XmlElement, Cover[]>;
  shapes: Set<XmlElement>;
  /** A picture lies on another one. */
  stacked: boolean;
}

/** Others, such as arrows and frames, leave parts of their box open. */
const COVERING = new Set(['rect', 'roundRect', 'ellipse']);
/** Within another group, and within a drawing canvas. */
const GROUPS = new Set(['wpg:grpSp', 'wpg:wgp']);
const FILLS = ['a:noFill', 'a:solidFill', 'a:gradFill', 'a:blipFill', 'a:pattFill', 'a:grpFill'];
const WHITE = new Set(['bg1', 'lt1']);
const OPAQUE = 100_000;

const numbers = (element: XmlElement | undefined, ...names: string[]) =>
  names.map((name) => Number(element?.attrs.get(name)) || 0) as [number, number];

/** As `#rrggbbaa`. Undefined for a shape that one can see through wholly. */
export function fillOf(shape: XmlElement): string | undefined {
  const properties = child(shape, 'wps:spPr');
  const own = properties?.children.filter(isElement).find(({ name }) => FILLS.includes(name));
  const styled = child(child(shape, 'wps:style'), 'a:fillRef');
  const fill = own ?? (Number(styled?.attrs.get('idx')) > 0 ? styled : undefined);
  if (!fill || fill.name === 'a:noFill') return undefined;
  const scheme = child(fill, 'a:schemeClr')?.attrs.get('val') ?? '';
  const rgb = child(fill, 'a:srgbClr')?.attrs.get('val') ?? (WHITE.has(scheme) ? 'ffffff' : '000000');
  const alpha = Number(descendants(fill, 'a:alpha')[0]?.attrs.get('val') ?? OPAQUE) / OPAQUE;
  return `#${rgb}${Math.round(alpha * 255)
    .toString(16)
    .padStart(2, '0')}`;
}

/** The box around a shape that may be turned. */
function boxOf(frame: XmlElement | undefined): Rect {
  const [x, y] = numbers(child(frame, 'a:off'), 'x', 'y');
  const [width, height] = numbers(child(frame, 'a:ext'), 'cx', 'cy');
  const angle = (numbers(frame, 'rot')[0] / 60_000 / 180) * Math.PI;
  const [sin, cos] = [Math.abs(Math.sin(angle)), Math.abs(Math.cos(angle))];
  const turned = { width: width * cos + height * sin, height: width * sin + height * cos };
  return { x: x + (width - turned.width) / 2, y: y + (height - turned.height) / 2, ...turned };
}

interface Placed {
  element: XmlElement;
  box: Rect;
}

/** The pictures and shapes of a group, from back to front. */
function placedIn(group: XmlElement, place = (box: Rect) => box): Placed[] {
  return group.children.filter(isElement).flatMap((element) => {
    if (GROUPS.has(element.name)) {
      const frame = child(child(element, 'wpg:grpSpPr'), 'a:xfrm');
      const outer = boxOf(frame);
      const [left, top] = numbers(child(frame, 'a:chOff'), 'x', 'y');
      const [width, height] = numbers(child(frame, 'a:chExt'), 'cx', 'cy');
      const across = width ? outer.width / width : 1;
      const down = height ? outer.height / height : 1;
      return placedIn(element, (box) =>
        place({
          x: outer.x + (box.x - left) * across,
          y: outer.y + (box.y - top) * down,
          width: box.width * across,
          height: box.height * down,
        }),
      );
    }
    const properties = child(element, 'pic:spPr') ?? child(element, 'wps:spPr');
    return properties ? [{ element, box: place(boxOf(child(properties, 'a:xfrm'))) }] : [];
  });
}

/** The shapes above a picture. Their boxes become shares of its own. */
function coversOver({ element, box }: Placed, above: Placed[]): [XmlElement, Cover][] {
  if (element.name !== 'pic:pic' || !box.width || !box.height) return [];
  return above.flatMap(({ element: shape, box: { x, y, width, height } }): [XmlElement, Cover][] => {
    const preset = child(child(shape, 'wps:spPr'), 'a:prstGeom')?.attrs.get('prst') ?? '';
    const color = fillOf(shape);
    if (!color || !COVERING.has(preset)) return [];
    const cover = {
      x: (x - box.x) / box.width,
      y: (y - box.y) / box.height,
      width: width / box.width,
      height: height / box.height,
    };
    const isOver = cover.x < 1 && cover.y < 1 && cover.x + cover.width > 0 && cover.y + cover.height > 0;
    return isOver ? [[shape, { ...cover, color, ellipse: preset === 'ellipse' }]] : [];
  });
}

export function readCovers(root: XmlElement): Covers {
  const covers: Covers = { over: new Map(), shapes: new Set(), stacked: false };
  // A canvas comes after the groups in it, for its own shapes may lie on their pictures too.
  for (const group of ['wpg:wgp', 'wpc:wpc'].flatMap((name) => descendants(root, name))) {
    const placed = placedIn(group);
    const pictures = placed.filter(({ element }) => element.name === 'pic:pic');
    covers.stacked ||= pictures.some(({ box }, at) =>
      pictures.slice(at + 1).some((above) => rectsIntersect(box, above.box)),
    );
    placed.forEach((one, at) => {
      const found = coversOver(one, placed.slice(at + 1));
      for (const [shape] of found) covers.shapes.add(shape);
      const over = found.map(([, cover]) => cover);
      if (over.length > 0) covers.over.set(one.element, over);
    });
  }
  return covers;
}
