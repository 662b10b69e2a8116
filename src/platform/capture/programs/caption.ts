// Finds the text that people read as a control's caption where the program has not tied one to it.
import { covers, unionRects } from '@shared/rects';
import type { PhysicalRect } from '../../types';
import { centerOf, intersect } from '../rects';
import type { PlacedText } from '../types';
import { Budget } from './budget';
import type { Ref } from './bus';
import { drawnExtentsOf, extentsOf, relatedTo } from './extents';
import { ownName, tiedLabel } from './ownWord';
import { BOX_TYPES, controlTypeOf, FIELD_ROLES, INTERACTIVE_ROLES, ROLE, rolesOf } from './roles';
import { textRolesIn, textsOf } from './shownWords';
import { ancestorsOf, parentOf, roleOf } from './tree';
import { placedControls } from './visibleControls';
import { isSymbol } from './words';

const SEARCH_MS = 400;
const HIGHEST = 15;
/** How far from its control a caption may stand. */
const BEFORE = 260;
/** In a list of settings, their names stand on the left and the controls on the right. */
const FAR = 600;
const BEHIND = 40;
const ABOVE = 30;
/** What a text above the control may belong to instead. */
const ABOVE_TEXT = 3 * ABOVE;
/** Texts and fields may overlap by a border. */
const BORDER = 3;
/** The title and the explanation before a switch stand above and below its middle. */
const LINE_SPACING = 8;
/** Texts behind a control come first, then those before it, above it and far before it. */
const RANK = { before: 1000, above: 2000, farBefore: 3000 };
const LONGEST = 60;
/** Of two texts one below the other, the ends may lie this far apart. */
const SAME_LINE = 400;
/** Also tables, but not the cells of a form laid out as one. */
const PARTING = [...INTERACTIVE_ROLES, ...rolesOf('Table')].filter(
  (role) => !['DataItem', 'HeaderItem'].includes(controlTypeOf(role)),
);

/** Before the control, behind it for boxes to tick, above it, or at the head of its table column. */
export async function captionOf(ref: Ref, controlType: string, roles?: readonly number[]): Promise<string> {
  const own = await drawnExtentsOf(ref);
  const { x, y, width, height } = own;
  const near = { x: x - FAR, y: y - ABOVE_TEXT, width: FAR + width + FAR, height: ABOVE_TEXT + height };
  const { root, table, row } = await surroundingsOf(ref, near);
  const rowLabel = row && (await tiedLabel(row));
  if (rowLabel) return rowLabel;
  // What stands beside a button speaks for itself.
  if (!root || (await roleOf(ref)) === ROLE.pushButton) return '';
  const isBox = BOX_TYPES.includes(controlType);
  // The box in a table's head ticks all rows.
  const heading = table && !isBox && !roles ? await headingOver(table, own) : '';
  if (heading) return heading;
  // What stands beside a table belongs to nothing in it.
  const room = (table && intersect(near, await extentsOf(table))) ?? near;
  // A box in a table belongs to the link behind it.
  const textRoles = [...(roles ?? (await textRolesIn(root))), ...(isBox ? rolesOf('Hyperlink') : [])];
  const { texts, controls, fields } = await partsNear(table ?? root, room, own, textRoles);
  // A box in a table ticks its row.
  const behind = isBox ? (table ? FAR : BEHIND) : -Infinity;
  const above = isBox ? -Infinity : ABOVE;
  const captions = texts.flatMap(({ text, bounds }) => {
    const distance = distanceTo(bounds, own, behind, above);
    const way = centreLine(own, bounds);
    const isParted = controls.some((other) => !covers(other, bounds) && intersect(way, other));
    const below = gap(bounds, own);
    const isOthers =
      below < Infinity &&
      (controls.some((other) => gap(other, bounds) < below) ||
        fields.some((field) => isRightBefore(bounds, field)));
    return distance === null || isParted || isOthers ? [] : [{ text, bounds, distance }];
  });
  const [nearest, ...others] = captions.sort((one, other) => one.distance - other.distance);
  // An explanation may stand below the caption.
  const over = others.find(
    ({ bounds, distance }) => distance - nearest!.distance < SAME_LINE && isOver(bounds, nearest!.bounds),
  );
  return (over ?? nearest)?.text ?? '';
}

/** Null for a text that cannot be the caption. One in the same line wins over one above. */
function distanceTo(text: PhysicalRect, own: PhysicalRect, behind: number, above: number): number | null {
  const { y } = centerOf(text);
  if (y >= own.y - LINE_SPACING && y <= own.y + own.height + LINE_SPACING) {
    const after = text.x - own.x - own.width;
    if (after >= -BORDER) return after <= behind ? after : null;
    const before = own.x - text.x - text.width;
    if (before >= -BORDER) return before + (before <= BEFORE ? RANK.before : RANK.farBefore);
  }
  const over = own.y - text.y - text.height;
  return over >= -BORDER && over <= above && isOver(text, own) ? RANK.above + over : null;
}

const isOver = (one: PhysicalRect, other: PhysicalRect) =>
  one.y < other.y && one.x < other.x + other.width && one.x + one.width > other.x;

/** From the one to the other below it; Infinity where it is not. */
const gap = (one: PhysicalRect, other: PhysicalRect) =>
  isOver(one, other) && other.y >= one.y + one.height - BORDER ? other.y - one.y - one.height : Infinity;

function isRightBefore(text: PhysicalRect, field: PhysicalRect): boolean {
  const between = field.x - text.x - text.width;
  const { y } = centerOf(text);
  return between >= -BORDER && between <= BEHIND && y > field.y && y < field.y + field.height;
}

function centreLine(one: PhysicalRect, other: PhysicalRect): PhysicalRect {
  const [from, to] = [centerOf(one), centerOf(other)];
  return unionRects([
    { ...from, width: 1, height: 1 },
    { ...to, width: 1, height: 1 },
  ]);
}

/** The part of the window that holds all that may be the caption, and the table and the row on the way there. */
async function surroundingsOf(ref: Ref, near: PhysicalRect) {
  let root: Ref | null = null;
  let table: Ref | null = null;
  let row: Ref | null = null;
  for await (const above of ancestorsOf(ref, HIGHEST)) {
    const [role, bounds] = await Promise.all([roleOf(above), extentsOf(above).catch(() => null)]);
    if (!bounds) break;
    root = above;
    if (controlTypeOf(role) === 'Table') table = above;
    if (controlTypeOf(role) === 'ListItem') row ??= above;
    if (covers(bounds, near) || ['Document', 'Window'].includes(controlTypeOf(role))) break;
  }
  return { root, table, row };
}

async function headingOver(table: Ref, own: PhysicalRect): Promise<string> {
  const headings = await placedControls(table, { roles: rolesOf('HeaderItem'), timeoutMs: SEARCH_MS });
  const { x } = centerOf(own);
  const over = headings.find(
    ({ bounds }) =>
      bounds.x <= x && bounds.x + bounds.width > x && bounds.y + bounds.height <= own.y + BORDER,
  );
  return over ? ownName(over.control, 'HeaderItem') : '';
}

/** The texts, and the controls that may part them from the one that stands here. */
async function partsNear(root: Ref, near: PhysicalRect, own: PhysicalRect, textRoles: number[]) {
  const roles = [...textRoles, ...PARTING];
  const placed = await placedControls(root, { roles, near, timeoutMs: SEARCH_MS });
  const parts = placed.filter(({ bounds }) => intersect(bounds, near));
  const budget = new Budget(SEARCH_MS);
  const known = await budget.map(parts, async (part) => ({ ...part, role: await roleOf(part.control) }));
  const others = known.filter(
    ({ role, bounds }) => !textRoles.includes(role) && !covers(bounds, own) && !covers(own, bounds),
  );
  const controls = others.map(({ bounds }) => bounds);
  const fields = others.filter(({ role }) => FIELD_ROLES.includes(role)).map(({ bounds }) => bounds);
  const isFree = ({ bounds }: { bounds: PhysicalRect }) => !controls.some((one) => covers(one, bounds));
  const holders = known.filter((part) => textRoles.includes(part.role) && isFree(part));
  const texts = await budget.map(holders, async (part): Promise<PlacedText[]> => {
    const usable = (await textsOf(part)).filter(
      (one) => isFree(one) && !isSymbol(one.text) && one.text.length <= LONGEST,
    );
    return usable.length > 0 && (await mayLabel(part.control, own)) ? usable : [];
  });
  return { texts: texts.flat(), controls, fields };
}

/** The label of one control is no caption of another, but may be tied to the frame around this one. */
async function mayLabel(text: Ref, own: PhysicalRect): Promise<boolean> {
  // In browsers the label is what the text stands in.
  const labels = [text, await parentOf(text)];
  const labelled = (await Promise.all(labels.map((label) => relatedTo(label, 'labelFor')))).flat();
  const places = await Promise.all(labelled.map(extentsOf));
  return places.length === 0 || places.some((place) => covers(place, own));
}
