import { setTimeout } from 'node:timers/promises';
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { type Ref, read } from './bus';
import type { Frame } from './element';
import { toProgram, toScreen } from './placement';
import {
  deepestAt,
  interactiveAbove,
  type PlacedControl,
  placedControls,
  smallestAt,
  smallestOf,
} from './pointing';
import { INTERACTIVE_ROLES, ROLE, rolesOf } from './roles';
import { isBrowser, nameOf } from './tree';

/**
 * Browsers answer with a guess at first, which may lie below what is seen, and look for the very control behind
 * the scenes. When nobody has asked before, even the page takes them a while.
 */
const LOOKS = 4;
const LOOKS_AT_NOTHING = 15;
const LOOK_AGAIN_MS = 25;

const BOXES = [...rolesOf('CheckBox'), ...rolesOf('RadioButton'), ROLE.toggle];
const SEALABLE = [...BOXES, ...['MenuItem', 'ListItem', 'TabItem'].flatMap(rolesOf)];

/** Searching a page of thousands of controls could use up the time for naming any. */
const SEARCH_MS = 400;

const placedInTime = (frame: Frame, roles: readonly number[]) =>
  placedControls(frame, { roles, timeoutMs: SEARCH_MS }).catch(() => []);

/** The control of a page, or of the browser around it, that a click at this point means. */
export async function controlInBrowser(frame: Frame, point: PhysicalPoint): Promise<Ref | null> {
  const controls = placedInTime(frame, SEALABLE);
  const answer = await settledAt(frame, point);
  return (
    (await sealedAt(frame, point, await controls, answer)) ??
    answer ??
    smallestAt(frame, point, INTERACTIVE_ROLES)
  );
}

async function settledAt(frame: Frame, point: PhysicalPoint): Promise<Ref | null> {
  let before: Ref | null = null;
  for (let look = 1; ; look++) {
    const found = await deepestAt(frame, point);
    const control = found && (await interactiveAbove(found, frame));
    const settled = control && before?.[1] === control[1];
    if (settled || look >= (found || frame.menu ? LOOKS : LOOKS_AT_NOTHING)) return control ?? found;
    before = control;
    await setTimeout(LOOK_AGAIN_MS);
  }
}

/**
 * Some controls hide their own text from the accessibility side. Pointed at there, the browser never gets past
 * its guess, so it is asked about the edges beside the text.
 */
async function sealedAt(
  frame: Frame,
  point: PhysicalPoint,
  controls: readonly PlacedControl[],
  answer: Ref | null,
): Promise<Ref | null> {
  const nearest = smallestOf(controls, toProgram(frame.placement, point));
  if (!nearest || nearest.control[1] === answer?.[1]) return null;
  if ((await read<number>(nearest.control, 'Accessible.ChildCount')) > 0) return null;
  const { x, y, width, height } = toScreen(frame.placement, nearest.bounds);
  const middle = y + Math.floor(height / 2);
  // Without padding, the text reaches one edge or two.
  const edges = [
    { x: x + (width >> 1), y },
    { x: x + Math.min(2, width - 1), y: middle },
    { x: x + width - 1, y: middle },
  ];
  for (const edge of edges) {
    if ((await settledAt(frame, edge))?.[1] === nearest.control[1]) return nearest.control;
  }
  return null;
}

/** The check box or radio button whose text is at this point: browsers tell about the box alone. */
export async function boxLabelledAt(frame: Frame, point: PhysicalPoint): Promise<Ref | null> {
  if (!(await isBrowser(frame.ref))) return null;
  const inProgram = toProgram(frame.placement, point);
  const boxes = await placedInTime(frame, BOXES);
  const beside = boxes
    .filter(({ bounds }) => isInLine(bounds, inProgram))
    .sort((one, other) => other.bounds.x - one.bounds.x)[0];
  if (!beside) return null;
  const name = await nameOf(beside.control);
  return inProgram.x < beside.bounds.x + beside.bounds.width + longestText(name, beside.bounds)
    ? beside.control
    : null;
}

const isInLine = ({ x, y, width, height }: PhysicalRect, point: PhysicalPoint) =>
  point.x >= x + width && Math.abs(point.y - y - height / 2) <= height;

/** Boxes are about as high as the letters beside them. */
const longestText = (text: string, { height }: PhysicalRect) => (text.length + 1) * height * 0.75;
