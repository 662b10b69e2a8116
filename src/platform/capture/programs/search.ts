import type { DesktopWindow } from '../screen/windows';
import type { NativeElement } from '../types';
import { Budget } from './budget';
import type { Ref } from './bus';
import { describeElement } from './element';
import { type Frame, frameOf } from './frame';
import { closedDropDownOf } from './pointing';
import { FIELD_TYPES, ROLE, rolesOf, STATE } from './roles';
import { cellInView, isAddress, isSheet } from './sheet';
import { nameOf } from './tree';
import { visibleControls } from './visibleControls';
import { tidy } from './words';

/** Working out the caption of a control takes a look at its neighbours. */
const MOST_CAPTIONED = 30;
const MOST_MATCHES = 20;
const ENTRY_TYPES = ['ListItem', 'MenuItem'];
/** The share of the time that the walk may take. */
const FOR_SEARCH = 0.6;

/** The window's visible controls with this label, of this type when one is given. */
export async function findInWindow(
  window: DesktopWindow,
  label: string,
  controlType: string,
  timeoutMs: number,
): Promise<NativeElement[]> {
  const budget = new Budget(timeoutMs);
  const frame = await frameOf(window);
  if (!frame) return [];
  const named = await budget.map(
    await controlsOf(frame, label, controlType, budget.left * FOR_SEARCH),
    async (control) => ({ control, name: tidy(await nameOf(control)) }),
  );
  const exact = named.filter(({ name }) => name === label).slice(0, MOST_MATCHES);
  // The others may be called after what stands beside them, or after their first line.
  const captioned = named.filter(
    ({ name }) =>
      controlType && name !== label && (!name || name.includes(label) || FIELD_TYPES.includes(controlType)),
  );
  const found = await budget.map([...exact, ...captioned.slice(0, MOST_CAPTIONED)], async ({ control }) =>
    ENTRY_TYPES.includes(controlType) && (await closedDropDownOf(control))
      ? []
      : [await describeElement(control, frame.placement)],
  );
  return found.flat().filter((element) => element.label === label);
}

async function controlsOf({ ref }: Frame, label: string, controlType: string, timeoutMs: number) {
  const [found, editable, cells] = await Promise.all([
    visibleControls(ref, { roles: rolesOf(controlType), timeoutMs }),
    // Web pages make text fields out of any part of theirs.
    controlType === 'Edit'
      ? visibleControls(ref, { states: [STATE.editable, STATE.focusable], timeoutMs })
      : [],
    controlType === 'DataItem' && isAddress(label) ? cellsAddressed(ref, label, timeoutMs) : [],
  ]);
  return [...new Map([...cells, ...found, ...editable].map((control) => [control[1], control])).values()];
}

async function cellsAddressed(frame: Ref, address: string, timeoutMs: number): Promise<Ref[]> {
  const tables = await visibleControls(frame, { roles: [ROLE.table], timeoutMs });
  const cells = tables.map(async (table) => ((await isSheet(table)) ? cellInView(table, address) : null));
  return (await Promise.all(cells.map((cell) => cell.catch(() => null)))).filter((cell) => cell !== null);
}
