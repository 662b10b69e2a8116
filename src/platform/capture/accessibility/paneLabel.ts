import { centerOf } from '../rects';
import type { Ref } from './bus';
import { captionBeside } from './caption';
import { extentsOf } from './extents';
import { nameInTooltip, tidy } from './names';
import { shortText } from './nearbyText';
import { ownName } from './ownName';
import { pathTo } from './pointing';
import { controlTypeOf, hasState, ROLE, rolesOf, STATE } from './roles';
import { firstTextIn } from './rowLabel';
import {
  attributesOf,
  childCountOf,
  descriptionOf,
  isGtk4,
  isLibreOffice,
  parentOf,
  roleOf,
  statesOf,
  toolkitOf,
} from './tree';
import { visibleControls } from './visibleControls';

const HIGHEST_BOX = 60;

/**
 * GTK 3 programs name their panes for themselves, but not entries to choose from, such as Impress's slides. It names a
 * status bar after its message, and Qt a row of tabs after the open one.
 */
export async function nameOfPlace(ref: Ref): Promise<string> {
  const [role, toolkit, states] = await Promise.all([roleOf(ref), toolkitOf(ref), statesOf(ref)]);
  if (toolkit === 'Qt' && controlTypeOf(role) === 'Tab') return '';
  const isPane =
    ['Group', 'Pane', 'StatusBar'].includes(controlTypeOf(role)) && !hasState(states, STATE.selectable);
  return isPane && toolkit === 'gtk' ? '' : ownName(ref);
}

/** Of one that takes the keyboard but has no role. In GTK 3 its own name is its value. */
export async function textOfWidget(ref: Ref): Promise<string> {
  if (!hasState(await statesOf(ref), STATE.focusable)) return '';
  if (await isGtk4(ref)) return firstTextIn(ref);
  const [role, toolkit, { height }] = await Promise.all([roleOf(ref), toolkitOf(ref), extentsOf(ref)]);
  const isOwn = role === ROLE.unknown && toolkit === 'gtk' && !(await isLibreOffice(ref));
  return isOwn && height <= HIGHEST_BOX ? captionBeside(ref) : '';
}

/** wxWidgets programs draw buttons of their own on bare panes of GTK 3, which have nothing but a tooltip. */
export async function tooltipOfPane(ref: Ref): Promise<string> {
  const [role, toolkit, { height }, parts, isOffice] = await Promise.all([
    roleOf(ref),
    toolkitOf(ref),
    extentsOf(ref),
    childCountOf(ref),
    isLibreOffice(ref),
  ]);
  const isBare = toolkit === 'gtk' && !isOffice && parts === 0 && height <= HIGHEST_BOX;
  return isBare && ['Group', 'Pane'].includes(controlTypeOf(role))
    ? nameInTooltip(await descriptionOf(ref))
    : '';
}

/** GTK 3 names no picture in an icon view whose text is formatted. */
export async function textOfIcon(ref: Ref): Promise<string> {
  const isIcon = (await roleOf(ref)) === ROLE.icon && (await toolkitOf(ref)) === 'gtk';
  return isIcon ? tidy(await shortText(ref)) : '';
}

/** LibreOffice's status bar can be pressed, but names none of its texts. */
export async function textInStatusBar(ref: Ref): Promise<string> {
  const isLabel = (await isLibreOffice(ref)) && (await roleOf(ref)) === ROLE.label;
  return isLabel ? tidy(await shortText(ref)) : '';
}

/** Calc's input line is drawn in a toolbar item that knows nothing of it, and only a hit test further in finds it. */
export async function nameInToolbar(ref: Ref): Promise<string> {
  if (!(await isLibreOffice(ref)) || !rolesOf('ToolBar').includes(await roleOf(await parentOf(ref))))
    return '';
  const [pane] = await visibleControls(ref, { roles: [ROLE.scrollPane], limit: 1 });
  const path = pane ? await pathTo(pane, centerOf(await extentsOf(pane))) : [];
  for (const inner of path) {
    const { toolkit } = await attributesOf(inner);
    const name = toolkit === 'gtk' ? '' : await ownName(inner);
    if (name) return name;
  }
  return '';
}
