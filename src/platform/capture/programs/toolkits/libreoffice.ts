import type { PhysicalPoint } from '../../../types';
import { matching } from '../../matching';
import type { Ref } from '../bus';
import { cachedFor } from '../cachedFor';
import { INTERACTIVE_ROLES, ROLE, rolesOf } from '../roles';
import {
  applicationOf,
  attributesOf,
  childrenOf,
  holderOf,
  isNothing,
  isSheet,
  matchesIn,
  nameOf,
  parentOf,
  roleOf,
  toldExtents,
} from '../tree';
import { base, type Toolkit, UNMOVED } from './base';

const FRAMES_KEPT_MS = 30_000;
const TITLES_KEPT_MS = 3000;
/** Short, because any move of the pointer can end the shift. */
const SHIFT_KEPT_MS = 100;
/** Unlike what documents consist of. */
const CONTROLS = [ROLE.label, ROLE.list, ...INTERACTIVE_ROLES].filter((role) => role !== ROLE.tableCell);

export const libreoffice: Toolkit = {
  ...base,
  hasSlowToolbars: true,
  /**
   * LibreOffice places its own controls as if its window had no menu bar until the pointer has moved over them, and
   * some pixels away after a click into a field of a toolbar. The GTK widgets among them it places rightly.
   */
  async shiftOf(ref) {
    const frame = await ownFrameOf(ref);
    return frame ? shiftIn(frame) : UNMOVED;
  },
  /** Slides and their parts are named after their classes, and GTK calls each button with a menu "Menu". */
  wordIn: (name, _, controlType) =>
    controlType === 'ComboBox' || /^(?:Menu$|Presentation[A-Z]|PageShape:)/.test(name) ? '' : name,
  // It crashes when it is asked this of a shape whose document has just been closed.
  tellsRelations: (role) => CONTROLS.includes(role),
  async cellsIn(ref, role) {
    if (role === ROLE.table) return (await isSheet(ref)) ? 'sheet' : null;
    if (role === ROLE.tableCell) return 'cell';
    // The first letter opens an editor over the cell: a paragraph in a frame.
    const frame = role === ROLE.paragraph ? await parentOf(ref) : ref;
    const isEditor = role === ROLE.panel || frame !== ref;
    if (isEditor && (await roleOf(await parentOf(frame))) === ROLE.spreadsheet) return 'editor';
    return role === ROLE.paragraph && (await isAboveSheet(frame)) ? 'sheet' : null;
  },
};

/** The line above a sheet repeats what is typed into a cell, and at times says that it has the keyboard. */
async function isAboveSheet(frame: Ref): Promise<boolean> {
  if (await ownFrameOf(frame)) return false;
  const window = await holderOf(frame, [ROLE.rootPane]);
  const [document] = window ? await matchesIn(window, { roles: rolesOf('Document'), limit: 1 }) : [];
  return document !== undefined && (await roleOf(document)) === ROLE.spreadsheet;
}

/** Null for a GTK widget. */
const ownFrameOf: (ref: Ref) => Promise<Ref | null> = cachedFor(FRAMES_KEPT_MS, async (ref) => {
  const [{ toolkit }, parent, role] = await Promise.all([attributesOf(ref), parentOf(ref), roleOf(ref)]);
  if (toolkit === 'gtk') return null;
  // That of a window that has just opened stands under the GTK widget.
  const isTop = role === ROLE.rootPane || isNothing(parent) || parent[1] === applicationOf(ref)[1];
  return isTop ? ref : ownFrameOf(parent);
});

/** Its own controls stand under a second frame, which fills the window's content up to the menu bar. */
const shiftIn = cachedFor(SHIFT_KEPT_MS, async (frame): Promise<PhysicalPoint> => {
  const [told, others] = await Promise.all([
    toldExtents(frame),
    contentsOf(frame).then((contents) => Promise.all(contents.map((content) => toldExtents(content)))),
  ]);
  const shifts = others
    .filter(({ width, height }) => width === told.width && height >= told.height)
    .map(({ x, y, height }) => ({ x: x - told.x, y: y + height - told.height - told.y }));
  const length = ({ x, y }: PhysicalPoint) => Math.hypot(x, y);
  return shifts.sort((one, other) => length(one) - length(other))[0] ?? UNMOVED;
});

/** Of the windows with its title, without their borders. */
const contentsOf = cachedFor(TITLES_KEPT_MS, async (frame) => {
  const [name, frames] = await Promise.all([nameOf(frame), childrenOf(applicationOf(frame))]);
  const namesakes = await matching(frames, async (one) => (await nameOf(one)) === name);
  return (await Promise.all(namesakes.map(childrenOf))).flat();
});
