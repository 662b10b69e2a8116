import type { PhysicalRect } from '../../types';
import { matching } from '../matching';
import { centerOf, intersect } from '../rects';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { cellAt } from './grid';
import { isInitials, tidy } from './names';
import { ownName } from './ownName';
import { controlTypeOf, FIELD_ROLES, ROLE } from './roles';
import { labelledBy } from './statedLabel';
import { ancestorsOf, childrenOf, hasInterface, isGtk4, nameOf, parentOf, roleOf, toolkitOf } from './tree';
import { visibleControls } from './visibleControls';

/** Rows are small. A limit would favour the texts that are found first, not those that stand first. */
const ROW_MS = 600;
const MOST_TEXTS = 12;
const HIGHEST_BOX = 60;
const HIGHEST_TITLE = 20;
const ROW_ABOVE = 5;
const BESIDE = 8;
const MOST_CELLS = 10;
const LINE_OVERLAP = 3;

interface PlacedText {
  text: string;
  place: PhysicalRect;
}

/** GTK 4 programs name a switch in a row for screen readers only, often "Enabled". */
export async function rowOfSwitch(ref: Ref): Promise<string> {
  if ((await roleOf(ref)) !== ROLE.checkBox || !(await isGtk4(ref))) return '';
  return (await firstTextIn(ref)) ? '' : rowName(ref);
}

/** In a list of settings, a switch or a field is called after its row. */
export async function rowName(ref: Ref): Promise<string> {
  if ((await extentsOf(ref)).height > HIGHEST_BOX) return '';
  for await (const above of ancestorsOf(ref, ROW_ABOVE)) {
    if (controlTypeOf(await roleOf(above)) === 'ListItem')
      return (
        (await ownName(above)) ||
        (await labelledBy(above)) ||
        ((await sharesRow(ref, above)) ? '' : firstTextIn(above))
      );
  }
  return '';
}

/** Where several fields stand in a row, its text may belong to any of them. */
async function sharesRow(ref: Ref, row: Ref): Promise<boolean> {
  const own = await extentsOf(ref);
  const fields = await visibleControls(row, {
    roles: FIELD_ROLES,
    fits: (other) => !intersect(own, other),
    isWhole: true,
  });
  return fields.length > 0;
}

/** GTK 3 tells what stands in a grid from its end, so the places count. */
function firstRead<T extends { place: PhysicalRect }>(texts: readonly T[]): T | undefined {
  const isBelow = ({ place }: T) =>
    texts.some((other) => other.place.y + other.place.height <= place.y + LINE_OVERLAP);
  return texts.filter((text) => !isBelow(text)).sort((one, other) => one.place.x - other.place.x)[0];
}

/** Whether a text is the initials in a picture beside somebody's name, unlike "USB" above what it stands for. */
const isPortraitOf = (text: PlacedText, name: PlacedText) =>
  isInitials(text.text, name.text) && name.place.y < text.place.y + text.place.height - LINE_OVERLAP;

/** Lists of all kinds put texts and pictures into their entries and give these no name. */
export async function firstTextIn(ref: Ref): Promise<string> {
  const [{ x, y, width, height }, role] = await Promise.all([extentsOf(ref), roleOf(ref)]);
  // What an expander unfolds belongs to it, as does a closed popover to its button.
  const title = { x, y, width, height: role === ROLE.toggle ? Math.min(height, HIGHEST_TITLE) : height };
  const texts = await visibleControls(ref, {
    roles: [ROLE.label, ROLE.static],
    fits: (text) => intersect(title, text) !== null,
    timeoutMs: ROW_MS,
    // The first one told may be the second line.
    isWhole: true,
  }).catch(() => []);
  const shown = await Promise.all(
    texts
      .slice(0, MOST_TEXTS)
      .map(async (text) => ({ text: tidy(await nameOf(text)), place: await extentsOf(text) })),
  );
  // A number, such as "12+", is no title.
  const worded = shown.filter(({ text }) => /\p{L}/u.test(text));
  const titles = worded.filter((text) => !worded.some((other) => isPortraitOf(text, other)));
  return firstRead(titles.length > 0 ? titles : shown.filter(({ text }) => text))?.text ?? '';
}

/**
 * GTK 4 names a control after all texts in it, such as the title of an entry and its number. Since 4.14, it names an entry
 * after its tooltip.
 */
export async function firstInName(ref: Ref): Promise<string> {
  const name = (await isGtk4(ref)) ? await ownName(ref) : '';
  const type = controlTypeOf(await roleOf(ref));
  // GTK calls each tab "Tab".
  if (name && type === 'TabItem') return firstTextIn(ref);
  const first = name.includes(' ') ? await firstTextIn(ref) : '';
  // Capitals alone are most likely the initials in a picture of somebody.
  const isTitle = type === 'ListItem' && /\p{Ll}/u.test(first);
  return isTitle || (first && name.startsWith(`${first} `)) ? first : '';
}

/** A picture, a check box or nothing has a cell without a name in its row: a text beside it says what it is. */
export async function textInRow(ref: Ref): Promise<string> {
  if (controlTypeOf(await roleOf(ref)) !== 'DataItem') return '';
  const parent = await parentOf(ref);
  const [isGtk3, kind] = [(await toolkitOf(ref)) === 'gtk', controlTypeOf(await roleOf(parent))];
  const isPart = kind === 'DataItem';
  if (isPart && (await isGtk4(ref))) return firstTextIn(parent);
  // An empty cell of a Qt table is on its own, but one of a tree belongs to its row.
  if (!isGtk3 && kind !== 'Tree') return '';
  const isText = await hasInterface(ref, 'Text');
  if (isText && isPart) return onlyTextIn(parent);
  const inside = (await nameInCell(ref)) || (isPart && (await nameInCell(parent)));
  if (inside) return inside;
  const [table, place] = await Promise.all([isPart ? parentOf(parent) : parent, extentsOf(ref)]);
  // What comes after the first text of a row only tells more about the same thing.
  const before = (await textsBeside(table, place, (cell) => cell.x - BESIDE)).at(-1) ?? '';
  const mayStandBefore = isGtk3 && !isText;
  if (before || !mayStandBefore) return before;
  return (await textsBeside(table, place, (cell) => cell.x + cell.width + BESIDE))[0] ?? '';
}

/** Those that are no mere numbers, from this place on. */
async function textsBeside(
  table: Ref,
  place: PhysicalRect,
  toNext: (cell: PhysicalRect) => number,
): Promise<string[]> {
  const y = centerOf(place).y;
  const texts: string[] = [];
  for (let step = 0, next = place; step < MOST_CELLS; step++) {
    const cell = await cellAt(table, { x: toNext(next), y });
    if (!cell) break;
    const name = await nameInCell(cell);
    if (/\p{L}/u.test(name)) texts.push(name);
    next = await extentsOf(cell);
  }
  return texts;
}

/** Headings and entries often have texts of their own in the same cell, and only one of them is filled. */
async function onlyTextIn(cell: Ref): Promise<string> {
  const texts = new Set((await Promise.all((await childrenOf(cell)).map(ownName))).filter(Boolean));
  const [text = ''] = texts;
  return texts.size === 1 && /\p{L}/u.test(text) ? text : '';
}

async function nameInCell(cell: Ref): Promise<string> {
  // A part that GTK 3 hides in this row has no width, but often the text of another row.
  const shown = await matching(await childrenOf(cell), async (part) => (await extentsOf(part)).width > 0);
  return (await Promise.all([cell, ...shown].map(ownName))).find(Boolean) ?? '';
}
