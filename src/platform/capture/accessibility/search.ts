import { matching } from '../matching';
import type { DesktopWindow } from '../screen/windows';
import type { NativeElement } from '../types';
import { Budget } from './budget';
import type { Ref } from './bus';
import { describeElement, frameOf } from './element';
import { labelOf, showsChoice } from './label';
import { isSymbol, isTooltipOf, nameInTooltip, tidy } from './names';
import { ownName } from './ownName';
import { isInOpenList } from './pointing';
import { FIELD_TYPES, isInteractive, ROLE, rolesOf, STATE } from './roles';
import { cellInView, isAddress, isSheet } from './sheet';
import { descriptionOf, isBrowser, isLibreOffice, roleOf } from './tree';
import { visibleControls } from './visibleControls';

/** Working out the caption of a control takes a look at its neighbours. */
const MOST_CAPTIONED = 30;
const MOST_MATCHES = 20;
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
  const wanted = { roles: rolesOf(controlType), timeoutMs: budget.left * FOR_SEARCH };
  const browser = await isBrowser(frame.ref);
  const [found, fields, cells] = await Promise.all([
    visibleControls(frame.ref, wanted),
    controlType === 'Edit' && browser ? richFields(frame.ref, wanted.timeoutMs) : [],
    controlType === 'DataItem' && isAddress(label) ? cellsAddressed(frame.ref, label, wanted.timeoutMs) : [],
  ]);
  const controls = [...cells, ...found, ...fields];
  const named = await budget.map(controls, async (control) => {
    const name = await ownName(control);
    return { control, name, isChoice: name !== '' && (await showsChoice(control, controlType)) };
  });
  const exact = named.filter(({ name }) => name === tidy(label)).map(({ control }) => control);
  // A drop-down list is often named after its chosen entry, also where it is told as a button, and a web control is told
  // with more than it shows.
  const mayHaveCaption = named.filter(
    ({ name, isChoice }) =>
      controlType &&
      (!name ||
        FIELD_TYPES.includes(controlType) ||
        isChoice ||
        (browser && controlType === 'Button' && exact.length === 0) ||
        (browser && name !== label && (name.includes(label) || isSymbol(name)))),
  );
  const captioned = await budget.map(mayHaveCaption.slice(0, MOST_CAPTIONED), async ({ control }) =>
    (await labelOf(control, controlType)) === label ? [control] : [],
  );
  const matches = new Set([...exact, ...captioned.flat()]);
  if (matches.size === 0 && !browser) {
    const isOffice = await isLibreOffice(frame.ref);
    const byTooltip = await budget.map(named, async ({ control, name }) =>
      (isOffice && isTooltipOf(label, name)) || nameInTooltip(await descriptionOf(control)) === label
        ? [control]
        : [],
    );
    for (const control of byTooltip.flat()) matches.add(control);
  }
  const first = [...matches].slice(0, MOST_MATCHES);
  const open = browser && controlType === 'MenuItem' ? await matching(first, isInOpenList) : first;
  return budget.map(open, (control) => describeElement(control, frame.placement));
}

/** The fields that a page has made out of other parts of it. */
async function richFields(frame: Ref, timeoutMs: number): Promise<Ref[]> {
  const fields = await visibleControls(frame, { states: [STATE.editable, STATE.focusable], timeoutMs });
  return matching(fields, async (field) => !isInteractive(await roleOf(field)));
}

async function cellsAddressed(frame: Ref, address: string, timeoutMs: number): Promise<Ref[]> {
  const tables = await visibleControls(frame, { roles: [ROLE.table], timeoutMs });
  const cells = tables.map(async (table) => (await isSheet(table)) && cellInView(table, address));
  return (await Promise.all(cells.map((cell) => cell.catch(() => null)))).flatMap((cell) =>
    cell ? [cell] : [],
  );
}
