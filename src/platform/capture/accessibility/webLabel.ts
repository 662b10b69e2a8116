// Names the controls of web pages, and of the browser around them, as somebody who sees the screen would.

import type { PhysicalRect } from '../../types';
import { matching } from '../matching';
import { centerOf, covers, holds, inset } from '../rects';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { isSetting, isSwitchSetting, withoutValue } from './names';
import { BOX_TYPES, controlTypeOf, FIELD_ROLES, FIELD_TYPES, ROLE, rolesOf } from './roles';
import { actionOf, attributesOf, childCountOf, childrenOf, ofRoles, parentOf, roleOf } from './tree';
import { isClosedList, valueFieldIn } from './valueField';
import { BOX_SOURCES } from './webBoxLabel';
import { HIGHEST_ROW } from './webClickTarget';
import { controlsIn } from './webControls';
import { FIELD_SOURCES } from './webFieldLabel';
import { isCoveredHint } from './webHint';
import { asWritten } from './webIdentifier';
import { neighboursOf } from './webNeighbours';
import { captionOfPicture, HIGHEST_CARD, HIGHEST_PLAIN, labelOfPart, plainText } from './webPartLabel';
import { countedThing, isSwitch, nameAround, PRESSED_SOURCES } from './webPressedLabel';
import { NARROW, pictureWithin, type Source, tooltip } from './webReaders';
import { isUnseen } from './webText';

const PLAIN = ['Group', 'Pane', 'Text'];
/** A click between the controls in one of these means none of them. */
const FRAMES = ['List', 'MenuBar', 'Tab', 'Table', 'ToolBar', 'Tree'];
const PRESSED_ROLES: readonly number[] = [ROLE.pushButton, ...rolesOf('Hyperlink')];

export async function webLabelOf(ref: Ref, controlType: string): Promise<string> {
  const type = controlType === 'List' && (await isClosedList(ref)) ? 'ComboBox' : controlType;
  if (type === 'Menu' && (await isOpenMenu(ref))) return '';
  if (type === 'Button' && (await extentsOf(ref)).height > HIGHEST_CARD) return '';
  for (const source of sourcesFor(type)) {
    const told = withoutStar(await source(ref).catch(() => ''));
    const label = type === 'Slider' ? withoutValue(told) : told;
    // The value of a slider is not its name, nor is how an address begins: "https://".
    const isName = FIELD_TYPES.includes(type)
      ? /\p{L}.*(?<!\/)$/u.test(label)
      : label !== '' && !(await isState(ref, type, label));
    if (isName && !(type === 'ComboBox' && (await isCoveredHint(ref, label)))) return asWritten(ref, label);
  }
  return '';
}

/** What opens one has its entries within it in Firefox's own menus, but not in those of pages: there it frames them. */
const isOpenMenu = async (ref: Ref) =>
  (await attributesOf(ref))['xml-roles'] === 'menu' && (await childCountOf(ref)) > 1;

/** Whether this says how a box or switch is set. */
const isState = async (ref: Ref, type: string, label: string) =>
  type === 'CheckBox' ? isSetting(label) : isSwitchSetting(label) && isSwitch(ref);

/** Marks fields that must be filled in. */
const withoutStar = (label: string) => label.replace(/^\* ?(?=\p{L})|(?<=[\p{L}\p{N})]) ?\*$/gu, '');

function sourcesFor(controlType: string): readonly Source[] {
  if (FIELD_TYPES.includes(controlType)) return FIELD_SOURCES;
  if (BOX_TYPES.includes(controlType)) return BOX_SOURCES;
  if (FRAMES.includes(controlType)) return [];
  if (PLAIN.includes(controlType)) return PLAIN_SOURCES;
  return PRESSED_SOURCES;
}

/** The control of a part of the page that waits for clicks, or that is no more than its picture. */
async function controlIn(part: Ref, types?: readonly string[]): Promise<string> {
  const [place, action, count] = await Promise.all([extentsOf(part), actionOf(part), childCountOf(part)]);
  const isRow = !types && action === 'click';
  const controls = place.height <= (isRow ? HIGHEST_ROW : HIGHEST_PLAIN) ? await controlsIn(part) : [];
  const control = controls.length > 1 ? await fieldAmong(controls, place) : controls[0];
  if (!control) return '';
  const role = await roleOf(control);
  const type = controlTypeOf(role);
  // A click on its line moves a slider, but one beside a button does not press it. A row can have a mere link at its end.
  const isTurned = action === 'click' && !PRESSED_ROLES.includes(role);
  const isLinked = isRow && count === 1 && type === 'Hyperlink';
  const isMeant = isTurned || isLinked || type === 'Slider' || covers(await extentsOf(control), place);
  if (!isMeant) return '';
  return types && !types.includes(type) ? '' : webLabelOf(control, type);
}

/** A field may have buttons at its end: to open its list, to empty it. */
async function fieldAmong(controls: readonly Ref[], { width }: PhysicalRect): Promise<Ref | undefined> {
  const fields = await ofRoles(controls, FIELD_ROLES);
  return (await matching(fields, async (field) => (await extentsOf(field)).width > width / 2))[0];
}

/** Pages build a drop-down list out of a text that shows its value and a field that does not show. */
const fieldWithin: Source = async (ref) => {
  const field = await valueFieldIn(ref);
  return field ? webLabelOf(field, 'ComboBox') : controlIn(ref, FIELD_TYPES);
};

/** A click anywhere in the row of a switch often turns it. */
const controlWithin: Source = async (ref) => (await controlIn(ref)) || hiddenSwitch(ref);

/** Firefox tells no place of a box that does not show, and nothing of what holds it together with its picture. */
const hiddenSwitch: Source = async (ref) => {
  const around = await parentOf(ref);
  const [box, picture] = (await childCountOf(around)) === 2 ? await childrenOf(around) : [];
  if (!picture || picture[1] !== ref[1] || !isUnseen(await extentsOf(box!))) return '';
  const type = controlTypeOf(await roleOf(box!));
  return [...BOX_TYPES, 'Button'].includes(type) ? webLabelOf(box!, type) : '';
};

/** The line of a slider is often a part of the page by itself, followed by the handle on it. */
const sliderOn: Source = async (line) => {
  const around = inset(await extentsOf(line), -NARROW);
  const parts = (await neighboursOf(line, 'after')).filter(({ place }) => holds(around, centerOf(place)));
  const controls = (await Promise.all(parts.map(({ child }) => controlsIn(child)))).flat();
  const [slider] = await ofRoles(controls, rolesOf('Slider'));
  return slider ? webLabelOf(slider, 'Slider') : '';
};

/** In the order in which they count. */
const PLAIN_SOURCES: readonly Source[] = [
  fieldWithin,
  countedThing,
  labelOfPart,
  captionOfPicture,
  plainText,
  tooltip,
  pictureWithin,
  controlWithin,
  nameAround,
  sliderOn,
];
