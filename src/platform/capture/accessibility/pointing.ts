import type { PhysicalPoint, PhysicalRect } from '../../types';
import { holds } from '../rects';
import { type Ref, read } from './bus';
import type { Frame } from './element';
import { childAt, extentsOf, toProgram } from './placement';
import { isInteractive, isTextField } from './roles';
import { isNothing, roleOf, statesOf, visibleControls } from './tree';

const DEEPEST = 40;
/** How far above a text or a picture the control may be on which it is drawn. */
const CONTROL_ABOVE = 4;

/** What the program itself says is at a point. */
export async function deepestAt(frame: Frame, point: PhysicalPoint): Promise<Ref | null> {
  const inProgram = toProgram(frame.placement, point);
  let deepest = frame.ref;
  for (let depth = 0; depth < DEEPEST; depth++) {
    const next = await childAt(deepest, inProgram).catch(() => deepest);
    if (isNothing(next) || next[1] === deepest[1]) break;
    deepest = next;
  }
  return deepest === frame.ref ? null : deepest;
}

export async function interactiveAbove(ref: Ref, frame: Frame): Promise<Ref | null> {
  let above = ref;
  for (let step = 0; step <= CONTROL_ABOVE && above[1] !== frame.ref[1]; step++) {
    const [role, states] = await Promise.all([roleOf(above), statesOf(above)]);
    if (isInteractive(role) || isTextField(states)) return above;
    above = await read<Ref>(above, 'Accessible.Parent');
  }
  return null;
}

export interface PlacedControl {
  control: Ref;
  /** As the program tells it. */
  bounds: PhysicalRect;
}

export async function placedControls({ ref }: Frame, roles: readonly number[]): Promise<PlacedControl[]> {
  const controls = await visibleControls(ref, { roles });
  const placed = controls.map(async (control) => ({ control, bounds: await extentsOf(control) }));
  return (await Promise.allSettled(placed)).flatMap((one) => (one.status === 'fulfilled' ? one.value : []));
}

export function smallestOf(
  controls: readonly PlacedControl[],
  inProgram: PhysicalPoint,
): PlacedControl | undefined {
  const area = ({ bounds }: PlacedControl) => bounds.width * bounds.height;
  return controls.filter(({ bounds }) => holds(bounds, inProgram)).sort((a, b) => area(a) - area(b))[0];
}

/** For programs that cannot tell what is at a point. */
export async function smallestAt(
  frame: Frame,
  point: PhysicalPoint,
  roles: readonly number[],
): Promise<Ref | null> {
  const controls = await placedControls(frame, roles);
  return smallestOf(controls, toProgram(frame.placement, point))?.control ?? null;
}
