import type { NativeElement } from '../types';
import type { DesktopWindow } from '../windows';
import type { Ref } from './bus';
import { describeElement, frameOf } from './element';
import { labelOf, shownName } from './label';
import { controlTypeOf, rolesOf } from './roles';
import { nameOf, roleOf, visibleControls } from './tree';

/** Working out the caption of a nameless control takes a look at its neighbours. */
const MOST_NAMELESS = 30;

/** The window's visible controls with this label, of this type when one is given. */
export async function findInWindow(
  window: DesktopWindow,
  label: string,
  controlType: string,
): Promise<NativeElement[]> {
  const frame = await frameOf(window);
  if (!frame) return [];
  const controls = await visibleControls(frame.ref, { roles: rolesOf(controlType) });
  const names = await Promise.all(controls.map(nameOf));
  const nameless = controls.filter((_, index) => !names[index]?.trim()).slice(0, MOST_NAMELESS);
  const matches = await Promise.all([
    ...controls.filter((_, index) => shownName(names[index] ?? '') === label),
    ...(controlType ? nameless : []).map(async (control) =>
      (await hasCaption(control, label)) ? control : null,
    ),
  ]);
  return Promise.all(
    matches.filter((control) => control !== null).map((control) => describeElement(control, frame.placement)),
  );
}

async function hasCaption(control: Ref, label: string): Promise<boolean> {
  const role = await roleOf(control);
  return (await labelOf(control, '', controlTypeOf(role))) === label;
}
