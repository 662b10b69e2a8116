import { centerOf } from '../rects';
import type { NativeElement } from '../types';
import type { DesktopWindow } from '../windows';
import { Budget } from './budget';
import type { Ref } from './bus';
import { describeElement, elementAt, frameOf } from './element';
import { labelOf, ownName } from './label';
import { controlTypeOf, rolesOf } from './roles';
import { roleOf } from './tree';
import { visibleControls } from './visibleControls';

/** Working out the caption of a control takes a look at its neighbours. */
const MOST_CAPTIONED = 30;
const MOST_MATCHES = 20;
/** The share of the time that the walk may take. */
const FOR_SEARCH = 0.6;

/** A sweep over a spreadsheet's cells costs that program much time and memory, so it is seldom repeated. */
const COSTLY_MS = 200;
const REST_MS = 4000;

const costlySweeps = new Map<string, { at: number; found: NativeElement[] }>();

/** The window's visible controls with this label, of this type when one is given. */
export async function findInWindow(
  window: DesktopWindow,
  label: string,
  controlType: string,
  timeoutMs: number,
): Promise<NativeElement[]> {
  if (controlType !== 'DataItem') return search(window, label, controlType, timeoutMs);
  const key = `${window.handle} ${label}`;
  const last = costlySweeps.get(key);
  if (last && last.found.length === 0 && Date.now() - last.at < REST_MS) return [];
  if (last && last.found.length > 0) {
    const there = await Promise.all(last.found.map(({ bounds }) => elementAt(window, centerOf(bounds))));
    if (there.every((cell): cell is NativeElement => cell?.label === label)) return there;
  }
  const started = Date.now();
  const found = await search(window, label, controlType, timeoutMs);
  for (const other of costlySweeps.keys())
    if (other === key || !other.endsWith(` ${label}`)) costlySweeps.delete(other);
  if (Date.now() - started > COSTLY_MS) costlySweeps.set(key, { at: Date.now(), found });
  return found;
}

async function search(
  window: DesktopWindow,
  label: string,
  controlType: string,
  timeoutMs: number,
): Promise<NativeElement[]> {
  const budget = new Budget(timeoutMs);
  const frame = await frameOf(window);
  if (!frame) return [];
  const wanted = { roles: rolesOf(controlType), timeoutMs: budget.left * FOR_SEARCH };
  const controls = await visibleControls(frame.ref, wanted);
  const named = await budget.map(controls, async (control) => ({ control, name: await ownName(control) }));
  // A drop-down list is often named after its chosen entry.
  const mayHaveCaption = named.filter(({ name }) => controlType && (!name || controlType === 'ComboBox'));
  const captioned = await budget.map(mayHaveCaption.slice(0, MOST_CAPTIONED), async ({ control }) =>
    (await hasCaption(control, label)) ? [control] : [],
  );
  const matches = new Set([
    ...named.filter(({ name }) => name === label).map(({ control }) => control),
    ...captioned.flat(),
  ]);
  return budget.map([...matches].slice(0, MOST_MATCHES), (control) =>
    describeElement(control, frame.placement),
  );
}

async function hasCaption(control: Ref, label: string): Promise<boolean> {
  return (await labelOf(control, controlTypeOf(await roleOf(control)))) === label;
}
