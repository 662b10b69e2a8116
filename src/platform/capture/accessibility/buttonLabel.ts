import { intersect } from '../rects';
import { ask, type Ref } from './bus';
import { captionBeside, isWideToggle, type Nearest, statedCaption } from './caption';
import { TEXT_SHAPE } from './captionPlace';
import { extentsOf } from './extents';
import { tooltipOf } from './fieldHint';
import { frameTitle } from './frameTitle';
import { nameInTooltip, tidy } from './names';
import { NARROW_LETTER, ownName } from './ownName';
import { popoversIn } from './pointing';
import { controlTypeOf, RELATION, ROLE } from './roles';
import { rowName } from './rowLabel';
import { captionIn } from './statedLabel';
import {
  childCountOf,
  childrenOf,
  descriptionOf,
  isLibreOffice,
  nameOf,
  parentOf,
  relatedTo,
  roleOf,
  toolkitOf,
  windowOf,
} from './tree';
import { hasField } from './wrappers';

const HIGHEST_TOOL = 40;
const MOST_TOOLS = 50;
/** At least, between and around the picture and the text of a button. */
const PADDING = 8;

/** A button with a caption of its own shows what is set, such as a colour. */
export async function captionOfValue(ref: Ref, nearest: Nearest): Promise<string> {
  const [role, labels] = await Promise.all([roleOf(ref), relatedTo(ref, RELATION.labelledBy)]);
  const [label] = labels;
  if (controlTypeOf(role) !== 'Button') return '';
  const name = await nameOf(ref);
  if (!label) {
    const caption = (await opensPopover(ref)) ? await nearest() : undefined;
    return caption?.isInLine && /:\s*$/.test(caption.text) ? tidy(caption.text) : '';
  }
  const isCommand = /(?:\.\.\.|…)$/.test(name);
  // Qt names a button without a text after its caption or the frame around it. Most others do what their text says.
  const hasText = isCommand || ((await toolkitOf(ref)) === 'Qt' && name !== (await nameOf(label)));
  if (hasText) return '';
  if ((await roleOf(label)) !== ROLE.label) return name === (await nameOf(label)) ? statedCaption(ref) : '';
  const [own, place] = await Promise.all([extentsOf(ref), extentsOf(label)]);
  return intersect(own, place) ? '' : captionIn(label, ref);
}

/** GTK 3 tells a button that opens a choice as one that stays pressed, but its popover says whose it is. */
async function opensPopover(ref: Ref): Promise<boolean> {
  if ((await roleOf(ref)) !== ROLE.toggle || (await toolkitOf(ref)) !== 'gtk') return false;
  const window = await windowOf(ref);
  const popovers = window ? await popoversIn(window) : [];
  const openers = await Promise.all(popovers.map((popover) => relatedTo(popover, RELATION.popupFor)));
  return openers.flat().some(([, path]) => path === ref[1]);
}

/** What stands before a mere picture most likely tells what it acts on, such as the entry to be deleted. */
export async function captionOfButton(ref: Ref, nearest: Nearest): Promise<string> {
  const caption = await nearest();
  if (!caption || /:\s*$/.test(caption.text)) return captionBeside(ref, nearest);
  const { width, height } = await extentsOf(ref);
  const isPicture = width <= TEXT_SHAPE * height && !(await hasField(await parentOf(ref)));
  return isPicture ? '' : captionBeside(ref, nearest);
}

/** GTK 3 calls every button that opens a menu "Menu", and only the tooltip says which one. */
export async function nameOfMenu(ref: Ref): Promise<string> {
  if ((await nameOf(ref)) !== 'Menu' || (await roleOf(ref)) !== ROLE.toggle) return '';
  return nameInTooltip(await descriptionOf(ref));
}

export async function nameOfSwitch(ref: Ref): Promise<string> {
  return (await isWideToggle(ref))
    ? (await captionBeside(ref)) || (await rowName(ref)) || (await frameTitle(ref)) || nameOfHiddenList(ref)
    : '';
}

/** LibreOffice draws its drop-downs in place of GTK's, which it hides but gives their names. */
async function nameOfHiddenList(ref: Ref): Promise<string> {
  const parts = (await isLibreOffice(ref)) ? await childrenOf(await parentOf(ref)) : [];
  const roles = await Promise.all(parts.map(roleOf));
  const list = parts.find((_, index) => controlTypeOf(roles[index]!) === 'ComboBox');
  return list ? ownName(list) : '';
}

/** GTK 3 names a button that shows a picture alone after that: "Add". */
export async function tooltipOfPicture(ref: Ref): Promise<string> {
  if ((await toolkitOf(ref)) !== 'gtk') return '';
  const [picture, { width, height }, name] = await Promise.all([
    ask<number>(ref, 'Image.GetImageSize'),
    extentsOf(ref),
    nameOf(ref),
  ]);
  const hasRoom = width >= picture + name.length * NARROW_LETTER + PADDING || height > HIGHEST_TOOL;
  return picture <= 0 || hasRoom ? '' : tooltipOf(ref);
}

/** Toolkits name a tool after its menu entry, but of one that shows a picture alone, people see the tooltip. */
export async function tooltipOfTool(ref: Ref): Promise<string> {
  const [toolkit, parent] = await Promise.all([toolkitOf(ref), parentOf(ref)]);
  if (toolkit !== 'Qt' && toolkit !== 'gtk') return '';
  // GTK 3 puts each tool into a pane of its own.
  const isInPane = toolkit === 'gtk';
  const bar = isInPane ? await parentOf(parent) : parent;
  const isInBar = controlTypeOf(await roleOf(bar)) === 'ToolBar';
  if (!isInBar && isInPane) return '';
  const [{ width, height }, name, description, count] = await Promise.all([
    extentsOf(ref),
    nameOf(ref),
    descriptionOf(ref),
    isInBar ? childCountOf(bar) : 1,
  ]);
  const tooltip = nameInTooltip(description);
  if (!name || !tooltip || tooltip === name || height > HIGHEST_TOOL || count > MOST_TOOLS) return '';
  // Elsewhere the name may still be what people call the picture, but a mere number is not.
  if (!isInBar)
    return /\p{L}/u.test(name) || name.length * NARROW_LETTER + PADDING / 2 <= width ? '' : tooltip;
  // The tools of one bar either all show their texts or none.
  const hasNoRoom = async (tool: Ref) =>
    (await extentsOf(tool)).width === width && (await nameOf(tool)).length * NARROW_LETTER > width;
  const items = await childrenOf(bar);
  const tools = isInPane ? (await Promise.all(items.map(childrenOf))).flat() : items;
  return (await Promise.all(tools.map(hasNoRoom))).includes(true) ? tooltip : '';
}
