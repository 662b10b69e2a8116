// Finds the text that people read as a control's caption where the program has not tied one to it.
import type { PhysicalRect } from '../../types';
import { centerOf, covers, intersect, union } from '../rects';
import { Budget } from './budget';
import { ask, type Ref, read } from './bus';
import { extentsOf, relatedTo, textExtents } from './extents';
import { placedControls } from './pointing';
import { BOX_ROLES, BOX_TYPES, controlTypeOf, INTERACTIVE_ROLES, ROLE, rolesOf } from './roles';
import { toolkitOf } from './toolkit';
import { ancestorsOf, nameOf, roleOf } from './tree';
import { isSymbol, tidy } from './words';

const SEARCH_MS = 400;
const HIGHEST = 15;
/** How far from its control a caption may stand. */
const BEFORE = 260;
const BEHIND = 40;
const ABOVE = 30;
/** Texts and fields may overlap by a border. */
const BORDER = 3;
const LONGEST = 60;
const TEXT_ROLES: readonly number[] = [ROLE.label, ROLE.static, ROLE.heading, ROLE.paragraph];
const TEXT_HOLDERS = [...TEXT_ROLES, ROLE.panel, ROLE.section, ROLE.tableCell];
/** What stands between a text and a control parts them. */
const TABLE_ROLES = rolesOf('Table');

interface Text {
  text: string;
  bounds: PhysicalRect;
  /** A box to tick that turns the field behind it on. */
  isSwitch?: boolean;
}

/** Before the control, behind it for boxes to tick, above it, or at the head of its table column. */
export async function captionOf(ref: Ref, controlType: string): Promise<string> {
  const own = await extentsOf(ref);
  const { x, y, width, height } = own;
  const near = { x: x - BEFORE, y: y - ABOVE, width: BEFORE + width + BEHIND, height: ABOVE + height };
  const { root, table } = await surroundingsOf(ref, near);
  const heading = table && (await headingOver(table, own));
  if (heading || !root) return heading ?? '';
  const isBox = BOX_TYPES.includes(controlType);
  const { texts, controls } = await partsNear(root, near, own);
  const captions = texts.flatMap(({ text, bounds, isSwitch }) => {
    // The switches in tool bars show a picture.
    const isPicture = isSwitch && bounds.width < 2 * bounds.height;
    const distance = isPicture || (isBox && isSwitch) ? null : distanceBetween(own, bounds, isBox, isSwitch);
    const way = centreLine(own, bounds);
    const isParted = controls.some((other) => !covers(other, bounds) && intersect(way, other));
    return distance === null || isParted ? [] : [{ text, distance }];
  });
  return captions.sort((one, other) => one.distance - other.distance)[0]?.text ?? '';
}

/** Null for a text that cannot be the caption. One in the same line wins over one above. */
function distanceBetween(
  own: PhysicalRect,
  text: PhysicalRect,
  isBox: boolean,
  isSwitch = false,
): number | null {
  const { y } = centerOf(text);
  const isInLine = y >= own.y - BORDER && y <= own.y + own.height + BORDER;
  const behind = text.x - own.x - own.width;
  if (isBox && isInLine && behind >= -BORDER) return behind <= BEHIND ? behind : null;
  const before = own.x - text.x - text.width;
  if (isInLine && before >= -BORDER) return before <= BEFORE ? BEHIND + before : null;
  const above = own.y - text.y - text.height;
  const isOver = text.x < own.x + own.width && text.x + text.width > own.x;
  return !isBox && !isSwitch && isOver && above >= -BORDER && above <= ABOVE ? BEHIND + BEFORE + above : null;
}

function centreLine(one: PhysicalRect, other: PhysicalRect): PhysicalRect {
  const [from, to] = [centerOf(one), centerOf(other)];
  return union({ ...from, width: 1, height: 1 }, { ...to, width: 1, height: 1 });
}

/** The smallest part of the window that holds all that may be the caption, and the table on the way there. */
async function surroundingsOf(ref: Ref, near: PhysicalRect) {
  let root: Ref | null = null;
  let table: Ref | null = null;
  for await (const above of ancestorsOf(ref, HIGHEST)) {
    const [role, bounds] = await Promise.all([roleOf(above), extentsOf(above).catch(() => null)]);
    if (!bounds) break;
    root = above;
    if (TABLE_ROLES.includes(role)) table = above;
    if (covers(bounds, near) || ['Document', 'Window'].includes(controlTypeOf(role))) break;
  }
  return { root, table };
}

async function headingOver(table: Ref, own: PhysicalRect): Promise<string> {
  const headings = await placedControls(table, { roles: rolesOf('HeaderItem'), timeoutMs: SEARCH_MS });
  const { x } = centerOf(own);
  const over = headings.find(
    ({ bounds }) =>
      bounds.x <= x && bounds.x + bounds.width > x && bounds.y + bounds.height <= own.y + BORDER,
  );
  return over ? tidy(await nameOf(over.control)) : '';
}

/** The texts, and the controls that may part them from the one that stands here. */
async function partsNear(root: Ref, near: PhysicalRect, own: PhysicalRect) {
  const { hasTextParts } = await toolkitOf(root);
  const textRoles = hasTextParts ? TEXT_ROLES : TEXT_HOLDERS;
  const roles = [...textRoles, ...INTERACTIVE_ROLES];
  const placed = await placedControls(root, { roles, near, timeoutMs: SEARCH_MS });
  const parts = placed.filter(({ bounds }) => intersect(bounds, near));
  const budget = new Budget(SEARCH_MS);
  const known = await budget.map(parts, async (part) => ({ ...part, role: await roleOf(part.control) }));
  const isText = (role: number) => textRoles.includes(role) || BOX_ROLES.includes(role);
  const controls = known
    .filter(({ role, bounds }) => !isText(role) && !covers(bounds, own) && !covers(own, bounds))
    .map(({ bounds }) => bounds);
  const holders = known.filter(
    ({ role, bounds }) => isText(role) && !controls.some((one) => covers(one, bounds)),
  );
  const texts = await budget.map(holders, async (part): Promise<Text[]> => {
    const told = hasTextParts
      ? [{ ...part, text: await nameOf(part.control) }]
      : await bareTexts(part.control);
    const shown = told.map(({ text, bounds }) => ({ text: tidy(text), bounds }));
    const isSwitch = BOX_ROLES.includes(part.role);
    const usable = shown.filter(({ text }) => !isSymbol(text) && text.length <= LONGEST);
    // The label of one control is no caption of another.
    return usable.length > 0 && (await relatedTo(part.control, 'labelFor')).length === 0
      ? usable.map((one) => ({ ...one, isSwitch }))
      : [];
  });
  return { texts: texts.flat(), controls };
}

/** Firefox tells bare text only as that of the part around it, with a sign for each part in between. */
async function bareTexts(holder: Ref): Promise<Text[]> {
  const length = await read<number>(holder, 'Text.CharacterCount').catch(() => 0);
  const text = length > 0 && length < 1000 ? await ask<string>(holder, 'Text.GetText', 'ii', 0, length) : '';
  const runs = [...text.matchAll(/[^\ufffc]*[\p{L}\p{N}][^\ufffc]*/gu)];
  return Promise.all(
    runs.map(async ({ 0: run, index }) => ({
      text: run,
      bounds: await textExtents(holder, index, index + run.length),
    })),
  );
}
