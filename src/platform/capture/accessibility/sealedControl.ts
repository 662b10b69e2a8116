import type { PhysicalPoint, PhysicalRect } from '../../types';
import type { Ref } from './bus';
import type { Frame } from './element';
import { isInDialogOver } from './floatingPart';
import { toProgram, toScreen } from './placement';
import { allAt, type PlacedControl } from './pointing';
import { controlTypeOf, ROLE } from './roles';
import { settledAt } from './settledHit';
import { attributesOf, childCountOf, roleOf } from './tree';

const MOST_SEALED = 2;

/**
 * Chromium leaves out the text in some controls. Pointed at there, it never gets past its guess, so it is asked about
 * the edges beside the text.
 */
export async function sealedAt(
  frame: Frame,
  point: PhysicalPoint,
  controls: readonly PlacedControl[],
  answer: Ref | null,
  hit: Ref | null,
): Promise<Ref | null> {
  // So does the whole page for a blank between two texts of a control.
  const isLost = !answer && hit !== null && (await roleOf(hit)) === ROLE.documentWeb;
  const around = allAt(controls, toProgram(frame.placement, point));
  const roles = await Promise.all(around.map(({ control }) => roleOf(control)));
  // Beneath an open list there may be smaller controls than its entries. A slider has no text.
  const nearest = around
    .filter((_, index) => controlTypeOf(roles[index]!) !== 'Slider')
    .slice(0, MOST_SEALED);
  // Beside the text of a choice, it answers the list.
  const isList = hit !== null && (await attributesOf(hit)).tag === 'select';
  for (const { control, bounds } of nearest) {
    if (control[1] === answer?.[1]) return null;
    if (isList && controlTypeOf(await roleOf(control)) === 'ListItem') return control;
    if (!isLost && (await childCountOf(control)) > 0) continue;
    // A dialog hides the page, but menus and lists open over both.
    const isButton = (await roleOf(control)) === ROLE.pushButton;
    if (isButton && hit && (await isInDialogOver(control, hit))) continue;
    for (const edge of edgesOf(toScreen(frame.placement, bounds)))
      if ((await settledAt(frame, edge)).control?.[1] === control[1]) return control;
  }
  return null;
}

/** Without padding, the text reaches one edge or two. */
function edgesOf({ x, y, width, height }: PhysicalRect): PhysicalPoint[] {
  const middle = y + Math.floor(height / 2);
  return [
    { x: x + (width >> 1), y },
    { x: x + Math.min(2, width - 1), y: middle },
    { x: x + width - 1, y: middle },
  ];
}
