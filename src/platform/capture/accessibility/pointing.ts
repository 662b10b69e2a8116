import type { PhysicalPoint, PhysicalRect } from '../../types';
import { matching } from '../matching';
import { holds, inset } from '../rects';
import { Budget } from './budget';
import type { Ref } from './bus';
import type { Frame } from './element';
import { childAt, extentsOf, isShown } from './extents';
import { chosenEntryAt } from './gtk2Menu';
import { toProgram } from './placement';
import {
  CELL_ROLES,
  controlTypeOf,
  hasState,
  INTERACTIVE_ROLES,
  isInteractive,
  isTextField,
  MENU_ROLES,
  RELATION,
  ROLE,
  rolesOf,
  STATE,
} from './roles';
import { placesOfTabs } from './tabPlace';
import {
  childCountOf,
  childOf,
  childrenOf,
  isBrowser,
  isLibreOffice,
  isNothing,
  nameOf,
  parentOf,
  relatedTo,
  roleOf,
  statesOf,
  toolkitOf,
} from './tree';
import { visibleControls, type Wanted } from './visibleControls';

const LIST_ROLES = ['Table', 'Tree'].flatMap(rolesOf);
const DEEPEST = 40;
const MOST_TABS = 50;
const MOST_LAYERS = 50;
const ARROWS = 2;
/** Six weeks. */
const DAYS_SHOWN = 42;
const MOST_HEADINGS = 20;
const HIGHEST_HEADING = 40;
/** Of a group. */
const TITLE_HEIGHT = 24;
const LARGEST_TAB = 100;
const WIDE_LETTER = 9;
const PLACING_MS = 400;
/** How far above a text or a picture the control may be on which it is drawn. */
const CONTROL_ABOVE = 4;

/** The controls that hit tests pass on their way down, the outermost first. */
export async function pathTo(root: Ref, inProgram: PhysicalPoint): Promise<Ref[]> {
  const path: Ref[] = [];
  while (path.length < DEEPEST) {
    const deepest = path.at(-1) ?? root;
    const next = await childAt(deepest, inProgram).catch(() => deepest);
    const isLast = isNothing(next) || next[1] === deepest[1];
    const further = isLast ? await partBeyond(deepest, inProgram).catch(() => null) : next;
    if (!further) break;
    path.push(further);
  }
  return path;
}

/** Where the hit test of GTK 3 ends too early. */
const partBeyond = async (last: Ref, inProgram: PhysicalPoint) =>
  (await pageAt(last, inProgram)) ?? embeddedIn(last);

/** Another program can show its part of a window, as in the settings of Xfce. */
async function embeddedIn(socket: Ref): Promise<Ref | null> {
  if ((await roleOf(socket)) !== ROLE.filler || (await isLibreOffice(socket))) return null;
  if ((await childCountOf(socket)) !== 1) return null;
  const part = await childOf(socket, 0);
  return isNothing(part) || part[0] === socket[0] ? null : part;
}

/** GTK 3 places a page where its tab is, so a hit test ends at the tabs. */
async function pageAt(tabs: Ref, inProgram: PhysicalPoint): Promise<Ref | null> {
  const isNotebook = (await roleOf(tabs)) === ROLE.pageTabList && (await toolkitOf(tabs)) === 'gtk';
  if (!isNotebook || (await childCountOf(tabs)) > MOST_TABS) return null;
  const pages = (await Promise.all((await childrenOf(tabs)).map(childrenOf))).flat();
  return (await partAt(pages, inProgram)) ?? null;
}

/** The first of these that shows at a point. */
async function partAt(parts: readonly Ref[], inProgram: PhysicalPoint): Promise<Ref | undefined> {
  const isThere = await Promise.all(
    parts.map(async (part) => (await isShown(part)) && holds(await extentsOf(part), inProgram)),
  );
  return parts[isThere.indexOf(true)];
}

/** GTK 3 keeps the popovers of a window beside its content, the closed ones too. */
export async function popoversIn(window: Ref): Promise<Ref[]> {
  const count = await childCountOf(window);
  return count <= MOST_LAYERS ? (await childrenOf(window)).slice(1) : [];
}

/** GTK 3 tells popovers after the content over which they lie, but its hit test ends in the content. */
async function popoverAt({ ref }: Frame, inProgram: PhysicalPoint): Promise<Ref | null> {
  if ((await toolkitOf(ref)) !== 'gtk' || (await isLibreOffice(ref))) return null;
  return (await partAt((await popoversIn(ref)).toReversed(), inProgram)) ?? null;
}

/** What the program itself says is at a point. */
export async function deepestAt(frame: Frame, point: PhysicalPoint): Promise<Ref | null> {
  const inProgram = toProgram(frame.placement, point);
  const popover = await popoverAt(frame, inProgram);
  const found = (await pathTo(popover ?? frame.ref, inProgram)).at(-1) ?? popover;
  return found && ((await partOver(found, inProgram)) ?? found);
}

async function firstIn(list: Ref): Promise<Ref[]> {
  const length = Math.min(await childCountOf(list), MOST_HEADINGS);
  return Promise.all(Array.from({ length }, (_, index) => childOf(list, index)));
}

/**
 * GTK 3's hit test finds no headings. Qt's finds the row of a scrolled list that lies hidden behind them, and misses the
 * arrows that lie over the tabs where there are too many.
 */
async function partOver(found: Ref, inProgram: PhysicalPoint): Promise<Ref | undefined> {
  const [role, toolkit] = await Promise.all([roleOf(found), toolkitOf(found)]);
  const isTab = role === ROLE.pageTab;
  const isTable = toolkit === 'gtk' && LIST_ROLES.includes(role) && !(await isLibreOffice(found));
  if (!isTable && (toolkit !== 'Qt' || !(isTab || CELL_ROLES.includes(role)))) return undefined;
  const holder = isTable ? found : await parentOf(found);
  if (!isTab && inProgram.y > (await extentsOf(holder)).y + HIGHEST_HEADING) return undefined;
  const parts = isTab ? (await childrenOf(holder)).slice(-ARROWS) : await firstIn(holder);
  const kind = isTab ? 'Button' : 'HeaderItem';
  return partAt(await matching(parts, async (part) => controlTypeOf(await roleOf(part)) === kind), inProgram);
}

/**
 * GTK 3 counts the page of a tab as a part of it, and Qt Quick any page as a tab. Of a group in Qt, which may count as
 * the check box in its title, only the title is meant, and so it is of a section that unfolds in GTK.
 */
export async function isBeside(control: Ref, { placement }: Frame, point: PhysicalPoint): Promise<boolean> {
  const role = await roleOf(control);
  const isButton = controlTypeOf(role) === 'Button';
  if (controlTypeOf(role) === 'ListItem') return isOnTitle(control, toProgram(placement, point));
  if (!isButton && ![ROLE.pageTab, ROLE.checkBox, ROLE.panel].some((one) => one === role)) return false;
  const [toolkit, bounds] = await Promise.all([toolkitOf(control), extentsOf(control)]);
  const at = toProgram(placement, point);
  const isPage = toolkit === 'Qt' && Math.min(bounds.width, bounds.height) > LARGEST_TAB;
  if (role === ROLE.pageTab) return isPage || (toolkit === 'gtk' && !holds(bounds, at));
  if (bounds.height <= 2 * TITLE_HEIGHT || at.y <= bounds.y + TITLE_HEIGHT) return false;
  if (isButton) return hasState(await statesOf(control), STATE.expanded);
  return toolkit === 'Qt' && (await childCountOf(control)) > 0;
}

/** KDE's lists of places tell the title of a section as the upper half of its first entry. */
async function isOnTitle(entry: Ref, { y }: PhysicalPoint): Promise<boolean> {
  if ((await toolkitOf(entry)) !== 'Qt') return false;
  const [own, name, others] = await Promise.all([
    extentsOf(entry),
    nameOf(entry),
    firstIn(await parentOf(entry)).then((entries) => Promise.all(entries.map(extentsOf))),
  ]);
  // Long names need a second line.
  const isShort = name.length * WIDE_LETTER < own.width;
  const line = others.find(
    ({ x, width, height }) => x === own.x && width === own.width && height > 0 && 3 * height < 2 * own.height,
  );
  return isShort && line !== undefined && y < own.y + own.height - line.height;
}

/** The control at a point on which this text or picture is drawn. */
export async function interactiveAbove(ref: Ref, frame: Frame, point: PhysicalPoint): Promise<Ref | null> {
  const at = toProgram(frame.placement, point);
  let above = ref;
  // LibreOffice's own controls stand under a second frame, which has no parent.
  for (let step = 0; step <= CONTROL_ABOVE && above[1] !== frame.ref[1] && !isNothing(above); step++) {
    const [role, states] = await Promise.all([roleOf(above), statesOf(above)]);
    const isControl = isInteractive(role) || isTextField(states);
    // What a button has opened may count as a part of it.
    const isOpener = above !== ref && controlTypeOf(role) === 'Button' && !holds(await extentsOf(above), at);
    if (isOpener) return null;
    if (isControl && role !== ROLE.menu) return above;
    const parent = await parentOf(above);
    // The list of a closed drop-down can lie over the drop-down itself.
    if (isControl) return controlTypeOf(await roleOf(parent)) === 'ComboBox' ? parent : above;
    above = parent;
  }
  return null;
}

export interface PlacedControl {
  control: Ref;
  /** As the program tells it. */
  bounds: PhysicalRect;
}

export async function placedControls({ ref }: Frame, wanted: Wanted): Promise<PlacedControl[]> {
  const controls = await visibleControls(ref, { ...wanted, cells: false });
  return new Budget(PLACING_MS).map(controls, async (control) => ({
    control,
    bounds: await extentsOf(control),
  }));
}

/** Those that hold the point, the smallest first. */
export function allAt(controls: readonly PlacedControl[], inProgram: PhysicalPoint): PlacedControl[] {
  const area = ({ bounds }: PlacedControl) => bounds.width * bounds.height;
  return controls.filter(({ bounds }) => holds(bounds, inProgram)).sort((a, b) => area(a) - area(b));
}

export const smallestOf = (
  controls: readonly PlacedControl[],
  inProgram: PhysicalPoint,
): PlacedControl | undefined => allAt(controls, inProgram)[0];

/** Firefox finds no tab in a list that a web component has filled, but tells their places. */
export async function tabAt(list: Ref, inProgram: PhysicalPoint): Promise<PlacedControl | undefined> {
  if ((await childCountOf(list)) > MOST_TABS) return undefined;
  const [{ y: top }, tabs] = await Promise.all([extentsOf(list), childrenOf(list)]);
  const told = await Promise.all(tabs.map(extentsOf));
  const places = (await toolkitOf(list)) === 'Gecko' ? told : placesOfTabs(top, told);
  const index = places.findIndex((bounds) => holds(bounds, inProgram));
  return index < 0 ? undefined : { control: tabs[index]!, bounds: places[index]! };
}

/** The chosen entry of a closed list still counts as visible, but not the list, which the drop-down itself can be. */
export async function isInOpenList(entry: Ref): Promise<boolean> {
  const list = await parentOf(entry);
  const [role, states] = await Promise.all([roleOf(list), statesOf(list)]);
  return hasState(states, controlTypeOf(role) === 'ComboBox' ? STATE.expanded : STATE.visible);
}

export async function openEntryOf(
  entries: readonly PlacedControl[],
  at: PhysicalPoint,
): Promise<Ref | undefined> {
  const there = allAt(entries, at).map(({ control }) => control);
  return there[(await Promise.all(there.map(isInOpenList))).indexOf(true)];
}

/** For programs that cannot tell what is at a point. `isNested` where each control lies within those around it. */
export async function smallestAt(
  frame: Frame,
  point: PhysicalPoint,
  roles: readonly number[],
  isNested = false,
): Promise<Ref | null> {
  const at = toProgram(frame.placement, point);
  const controls = await placedControls(frame, isNested ? { roles, at } : { roles, seenAt: at });
  return smallestOf(controls, at)?.control ?? null;
}

/** GTK 3 tells the entries of a tree too far to the right, but a hit test in the tree finds them. */
export async function entryAt(frame: Frame, point: PhysicalPoint, isNested: boolean): Promise<Ref | null> {
  const list = await smallestAt(frame, point, LIST_ROLES, isNested);
  const entry = list && (await pathTo(list, toProgram(frame.placement, point))).at(-1);
  return entry && isInteractive(await roleOf(entry)) ? entry : null;
}

/** The open menus of a menu bar are found long before a walk over the whole window ends. */
export async function menuEntryAt(frame: Frame, point: PhysicalPoint): Promise<Ref | null> {
  if (await isBrowser(frame.ref)) {
    const entries = await placedControls(frame, { roles: MENU_ROLES, states: [STATE.visible] });
    return (await openEntryOf(entries, toProgram(frame.placement, point))) ?? null;
  }
  const [bar] = await visibleControls(frame.ref, { roles: [ROLE.menuBar], limit: 1 });
  if (bar && (await toolkitOf(bar)) === 'GAIL') return chosenEntryAt(bar, toProgram(frame.placement, point));
  const entry = bar && (await smallestAt({ ...frame, ref: bar }, point, MENU_ROLES));
  return entry ?? smallestAt(frame, point, MENU_ROLES);
}

/** Panes overlap, and a program's hit test may end in the wrong one: a control that can be pressed wins. */
export const pressableAt = (frame: Frame, point: PhysicalPoint): Promise<Ref | null> =>
  smallestAt(frame, point, INTERACTIVE_ROLES, true);

/** GTK 4 tells a widget's place without its padding. */
export const PADDING = 10;

const HIGHEST_WIDGET = 60;

/** A closed drop-down shows its value in a button, or as the entry of a list. A row shows behind a blank button. */
async function controlAround(
  ref: Ref,
  controls: readonly PlacedControl[],
  at: PhysicalPoint,
): Promise<Ref | undefined> {
  const controlType = controlTypeOf(await roleOf(ref));
  if (!['Button', 'ListItem'].includes(controlType)) return undefined;
  const around = controls.filter(({ bounds }) => holds(bounds, at));
  const types = (await Promise.all(around.map(({ control }) => roleOf(control)))).map(controlTypeOf);
  const dropDown = around[types.indexOf('ComboBox')];
  if (dropDown || controlType !== 'Button') return dropDown?.control;
  const row = around[types.indexOf('ListItem')];
  return row && (await isBlank(ref)) ? row.control : undefined;
}

/** Some programs count what belongs to a row in a button, which stays empty for none. */
async function isBlank(button: Ref): Promise<boolean> {
  const [text, ...others] = await childrenOf(button);
  if (!text || others.length > 0 || (await roleOf(text)) !== ROLE.label) return false;
  return (await Promise.all([button, text].map(nameOf))).every((name) => !name);
}

/** Right below the headings of a table stands its first row, of which GTK 4 tells nothing. */
const isHeading = async (control: Ref) => (await nameOf(await parentOf(control))) === 'GtkTreeView';

/** GTK 4's calendar tells its days as mere texts. No other grid holds so many numbers. */
const isDay = async (text: Ref) =>
  /^\d\d?$/.test(await nameOf(text)) && (await childCountOf(await parentOf(text))) >= DAYS_SHOWN;

/** GTK 4 does not list the rows of libadwaita that hold a number, nor what is in them, but its hit test finds it. */
async function unlistedAt({ ref }: Frame, at: PhysicalPoint): Promise<Ref | null> {
  let above = (await pathTo(ref, at)).at(-1);
  for (let step = 0; above && above[1] !== ref[1] && step <= CONTROL_ABOVE; step++) {
    const [role, labels] = await Promise.all([roleOf(above), relatedTo(above, RELATION.labelledBy)]);
    if (isInteractive(role) || (role === ROLE.invalid && labels.length > 0)) return above;
    above = await parentOf(above);
  }
  return null;
}

/** GTK 4's own hit test misses padding and knows nothing of popovers. */
export async function paddedAt(frame: Frame, point: PhysicalPoint): Promise<Ref | null> {
  const at = toProgram(frame.placement, point);
  const controls = await placedControls(frame, { roles: INTERACTIVE_ROLES, at, reach: 2 * PADDING });
  for (const padding of [0, PADDING / 2, PADDING]) {
    const shown = controls.filter(({ bounds }) => bounds.width > 0 && bounds.height > 0);
    const found = smallestOf(
      shown.map(({ control, bounds }) => ({ control, bounds: inset(bounds, -padding) })),
      at,
    );
    if (found && padding === PADDING && (await isHeading(found.control))) return null;
    if (found) return (await controlAround(found.control, shown, at)) ?? found.control;
  }
  // The hit test misses what stands in a popover.
  const unlisted = frame.menu ? null : await unlistedAt(frame, at).catch(() => null);
  if (unlisted) return unlisted;
  // Libadwaita's tabs, and other widgets that programs build themselves, have no role.
  const focusable = smallestOf(await placedControls(frame, { states: [STATE.focusable], at }), at);
  if (!focusable || focusable.bounds.height <= HIGHEST_WIDGET) return focusable?.control ?? null;
  const texts = await placedControls({ ...frame, ref: focusable.control }, { roles: [ROLE.label], at });
  const text = smallestOf(texts, at)?.control;
  return text && (await isDay(text)) ? text : null;
}
