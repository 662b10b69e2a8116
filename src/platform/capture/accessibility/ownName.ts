import type { Ref } from './bus';
import { extentsOf } from './extents';
import {
  isIdentifier,
  isOfficeArea,
  isShapeClass,
  nameInTooltip,
  shownName,
  tidy,
  withoutAccessKey,
  withoutExplanation,
  withoutGtkFillers,
  withoutMarkup,
  withoutOfficeKey,
  withoutRemark,
} from './names';
import { CELL_ROLES, controlTypeOf, RELATION, ROLE, rolesOf } from './roles';
import {
  applicationOf,
  childrenOf,
  descriptionOf,
  hasInterface,
  isBrowserToolkit,
  isGtk4,
  isLibreOffice,
  nameOf,
  parentOf,
  relatedTo,
  roleOf,
  toolkitOf,
} from './tree';

/** Where a program draws a frame around several controls. */
const FRAMES = ['CheckBox', 'Group'];
/** These never have their title as a name of their own in Qt. */
const UNTITLED = ['ComboBox', 'Edit', 'Group', 'Pane', 'Slider', 'Spinner'];

/** Some programs name them for their own tests. Toggle buttons may show the names of folders, such as "my-notes". */
const NAMED_FOR_TESTS = [
  ...['CheckBox', 'Edit', 'RadioButton', 'Slider', 'Spinner'].flatMap(rolesOf),
  ROLE.pushButton,
];

const AREAS = ['Group', 'List', 'Pane', 'Table'];

/** Unlike entries of lists, which may be anything. */
const WITH_KEYS = ['Button', 'CheckBox', 'Menu', 'MenuItem', 'RadioButton', 'TabItem'];

/** Qt's form designer writes this into each new tool button. It shows where the button has no picture. */
export const UNNAMED_TOOL = '...';

const HIGHEST_WINDOW = 40;

export const NARROW_LETTER = 6;
/** Around the text of a button. */
const PADDING = 12;

/** The name that the program gives a control, as far as it is meant for people. */
export async function ownName(ref: Ref): Promise<string> {
  const [raw, toolkit] = await Promise.all([nameOf(ref), toolkitOf(ref)]);
  const told = toolkit === 'Qt' ? await shownByQt(ref, raw) : raw;
  const name = tidy(shownName(isBrowserToolkit(toolkit) ? told : await firstText(ref, told)));
  if (!name) return '';
  if (toolkit === 'Qt') {
    if (name === UNNAMED_TOOL) return nameInTooltip(await descriptionOf(ref)) || name;
    return (await isOfFrame(ref, name)) ? nameWithinFrame(ref, name) : name;
  }
  const role = await roleOf(ref);
  if (!isBrowserToolkit(toolkit) && NAMED_FOR_TESTS.includes(role) && isIdentifier(name)) return '';
  if (await isGtk4(ref)) return role === ROLE.label ? name : withoutGtkFillers(name);
  return (await isLibreOffice(ref)) ? nameInOffice(ref, withoutOfficeKey(name), role) : name;
}

/** Some entries of lists have a remark in a second line, however short. */
async function firstText(ref: Ref, told: string): Promise<string> {
  const isEntry = told.includes('\n') && CELL_ROLES.includes(await roleOf(ref));
  return isEntry ? told.trim().split('\n')[0]! : withoutExplanation(told);
}

async function shownByQt(ref: Ref, name: string): Promise<string> {
  const mayHaveKey = name.includes('&') && WITH_KEYS.includes(controlTypeOf(await roleOf(ref)));
  const text = withoutMarkup(name);
  return mayHaveKey && (await isOfQtQuick(ref)) ? withoutAccessKey(text) : text;
}

/** Unlike those of widgets, its windows can do nothing. */
async function isOfQtQuick(ref: Ref): Promise<boolean> {
  let [window, above] = [ref, await parentOf(ref)];
  const application = applicationOf(ref);
  for (let step = 0; step < HIGHEST_WINDOW && above[1] !== application[1]; step++)
    [window, above] = [above, await parentOf(above)];
  return !(await hasInterface(window, 'Action'));
}

async function nameInOffice(ref: Ref, name: string, role: number): Promise<string> {
  // GTK calls every button that opens a menu "Menu"; LibreOffice says in a tooltip which one it is.
  if (isShapeClass(name) || (name === 'Menu' && role === ROLE.toggle)) return '';
  const controlType = controlTypeOf(role);
  if (AREAS.includes(controlType)) return isOfficeArea(name) ? '' : name;
  if (controlType !== 'Button') return name;
  // Several buttons of a sidebar are named "Increase", and their tooltips say what they increase.
  const tooltip = withoutRemark(tidy(await descriptionOf(await parentOf(ref))));
  return tooltip.startsWith(`${name} `) ? nameInTooltip(tooltip) || name : withoutRemark(name);
}

/** Qt names whatever has no name of its own after the frame around it. */
async function isOfFrame(ref: Ref, name: string): Promise<boolean> {
  const [parent, labels] = await Promise.all([parentOf(ref), relatedTo(ref, RELATION.labelledBy)]);
  if (!labels.some((label) => label[1] === parent[1])) return false;
  const told = tidy(shownName(await nameOf(parent)));
  if (name === told) return true;
  // The frame may be named after the next one itself, and then only what it holds tells its title.
  const isUntitled = labels.length === 1 && UNTITLED.includes(controlTypeOf(await roleOf(ref)));
  return isUntitled && isOfFrame(parent, told);
}

async function nameWithinFrame(ref: Ref, told: string): Promise<string> {
  const controlType = controlTypeOf(await roleOf(ref));
  // A frame within another one: what it holds has its title.
  for (const child of FRAMES.includes(controlType) ? await childrenOf(ref) : []) {
    const name = tidy(shownName(await nameOf(child)));
    const kind = controlTypeOf(await roleOf(child));
    // That of a drop-down is its value.
    const isUntitled = UNTITLED.includes(kind) && kind !== 'ComboBox';
    if (name && isUntitled && (await isOfFrame(child, name))) return name;
  }
  // A button may really say the same as its frame, but one with a mere picture has a tooltip.
  if (UNTITLED.includes(controlType) || (await descriptionOf(ref))) return '';
  // One that shows a colour often has no room for that text, and several can't all say it.
  const mayShowIt = async (part: Ref) =>
    controlTypeOf(await roleOf(part)) === controlType &&
    tidy(shownName(await nameOf(part))) === told &&
    (await extentsOf(part)).width >= told.length * NARROW_LETTER + PADDING;
  const others = (await childrenOf(await parentOf(ref))).filter((part) => part[1] !== ref[1]);
  const isOnlyOne = (await mayShowIt(ref)) && !(await Promise.all(others.map(mayShowIt))).includes(true);
  return isOnlyOne ? told : '';
}
