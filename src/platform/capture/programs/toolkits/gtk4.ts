import type { PhysicalPoint, PhysicalRect } from '../../../types';
import { matching } from '../../matching';
import { ask, type Ref, read } from '../bus';
import { busMap } from '../busMaps';
import { cachedFor } from '../cachedFor';
import { placementOf } from '../placement';
import { controlTypeOf, hasState, ROLE, STATE } from '../roles';
import {
  applicationOf,
  childCountOf,
  childrenOf,
  hasInterface,
  isNothing,
  parentOf,
  roleOf,
  SPACE,
  toldExtents,
} from '../tree';
import { base, type Toolkit, UNMOVED } from './base';
import { lostPadding } from './lostPadding';

const MOST_PARTS = 100;
const KEPT_MS = 30_000;
/** As in "GtkMenuButton", "HistoryView" or "Gjs_SidebarRow". */
const CLASS_NAME = /^(?:[A-Za-z]+_+)?(?:[A-Z][a-z\d]+){2,}$/;
/** It names a drop-down and the row around one after what is chosen. */
const NAMED_BY_VALUE = ['ComboBox', 'ListItem'];

export const gtk4: Toolkit = {
  ...base,
  // It knows no places on the screen, and logs a warning for each question about them.
  space: SPACE.window,
  async shiftOf(ref) {
    return (await losesPadding(ref)) ? shiftWithin(await parentOf(ref)) : UNMOVED;
  },
  placementOf(told, window) {
    const { scale } = placementOf(told, window);
    const border = Math.max(0, window.width - told.width * scale) >> 1;
    const top = Math.max(0, window.height - told.height * scale - border);
    // Since 4.14, a border of its own counts as a part of the window, whose content starts within it.
    return { scale, x: window.x + border - 2 * told.x * scale, y: window.y + top - 2 * told.y * scale };
  },
  // Its own one misses the padding of controls and knows nothing of popovers.
  hitTest: 'none',
  padding: 10,
  // They count from the button that opened them.
  placesPopups: false,
  /** Libadwaita draws dialogs over the content of their window. */
  async layersIn(window) {
    const layers = (await Promise.all((await childrenOf(window)).map(childrenOf))).flat();
    return matching(layers, async (layer) => controlTypeOf(await roleOf(layer)) === 'Window');
  },
  /** It names a nameless widget after its class, and a button after both its label and its content. */
  wordIn(name, _, controlType) {
    if (NAMED_BY_VALUE.includes(controlType) || CLASS_NAME.test(name)) return '';
    // The label still has the underscore before its access key.
    return (/^(.+) \1$/.exec(name) ?? /^(.+) \1$/.exec(name.replace('_', '')))?.[1] ?? name;
  },
  /**
   * Until 4.12, it never says that a control is showing, and calls those on the hidden pages of a stack visible, but
   * only what is on the screen holds its own centre.
   */
  async isShown(ref, states) {
    if (!hasState(states, STATE.visible)) return false;
    return hasState(states, STATE.showing) || holdsOwnCentre(ref);
  },
  mayMask: true,
  tellsEarly: true,
  // It does not say so of labels that turn into fields.
  takesText: (ref, role, states) =>
    base.takesText(ref, role, states) || (role === ROLE.filler && hasInterface(ref, 'Text')),
};

async function holdsOwnCentre(ref: Ref): Promise<boolean> {
  const { x, y, width, height } = await toldExtents(ref, SPACE.window);
  const centre = [x + (width >> 1), y + (height >> 1)];
  return ask<boolean>(ref, 'Component.Contains', 'iiu', ...centre, SPACE.window);
}

const versions = busMap<string>();

/** Since 4.14, GTK tells the places of controls without the padding of all that they stand in. */
async function losesPadding(ref: Ref): Promise<boolean> {
  const [program] = ref;
  const version = versions.get(program) ?? (await read<string>(applicationOf(ref), 'Application.Version'));
  versions.set(program, version);
  return Number(version.split('.')[1]) >= 14;
}

const shiftWithin: (holder: Ref) => Promise<PhysicalPoint> = cachedFor(KEPT_MS, async (holder) => {
  const isOutside = isNothing(holder) || holder[1] === applicationOf(holder)[1];
  const kind = isOutside ? 'Window' : controlTypeOf(await roleOf(holder));
  if (kind === 'Window') return UNMOVED;
  const [{ x, y }, place, parts] = await Promise.all([
    parentOf(holder).then(shiftWithin),
    toldExtents(holder, SPACE.window),
    placesIn(holder),
  ]);
  const padding = lostPadding(place, parts, kind === 'List');
  return { x: x + padding.x, y: y + padding.y };
});

/** None in a long list: so many questions would freeze its program. */
async function placesIn(holder: Ref): Promise<PhysicalRect[]> {
  const children = (await childCountOf(holder)) <= MOST_PARTS ? await childrenOf(holder) : [];
  return Promise.all(children.map((child) => toldExtents(child, SPACE.window)));
}
