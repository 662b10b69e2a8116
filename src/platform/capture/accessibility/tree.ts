// Reads single nodes of another program's AT-SPI tree.
import { matching } from '../matching';
import { processName } from '../processes';
import { ask, processOf, REGISTRY, type Ref, read } from './bus';
import { controlTypeOf, hasState, INTERACTIVE_ROLES, ROLE, STATE, type States } from './roles';

const ROOT = '/org/a11y/atspi/accessible/root';
const DESKTOP: Ref = [REGISTRY, ROOT];
const NOTHING = '/org/a11y/atspi/null';
const DEEPEST_CONTROL = 30;
/** Unlike what the documents of LibreOffice consist of. */
const OFFICE_CONTROLS = [ROLE.label, ROLE.list, ...INTERACTIVE_ROLES].filter(
  (role) => role !== ROLE.tableCell,
);

export const sameRef = (a: Ref | null, b: Ref) => a !== null && a[0] === b[0] && a[1] === b[1];

export const isNothing = (ref: Ref) => ref[1] === NOTHING;

export const applicationOf = ([program]: Ref): Ref => [program, ROOT];

export const parentOf = (ref: Ref) => read<Ref>(ref, 'Accessible.Parent');

export const DEEPEST_PAGE = 60;

/** What stands around a control, the nearest first. */
export async function* ancestorsOf(ref: Ref, most: number): AsyncGenerator<Ref> {
  let above = ref;
  for (let step = 0; step < most; step++) {
    above = await parentOf(above);
    if (isNothing(above)) return;
    yield above;
  }
}

/** Looks no higher than so many parents. */
export async function isWithin(part: Ref, whole: Ref, highest: number): Promise<boolean> {
  if (part[1] === whole[1]) return true;
  for await (const above of ancestorsOf(part, highest - 1)) if (above[1] === whole[1]) return true;
  return false;
}

/** The window around a control. */
export async function windowOf(ref: Ref): Promise<Ref | null> {
  for await (const above of ancestorsOf(ref, DEEPEST_CONTROL))
    if (controlTypeOf(await roleOf(above)) === 'Window') return above;
  return null;
}

/** A spreadsheet's count overflows, which shows as a negative one. */
export const childCountOf = async (ref: Ref) => (await read<number>(ref, 'Accessible.ChildCount')) >>> 0;

export const childOf = (parent: Ref, index: number) =>
  ask<Ref>(parent, 'Accessible.GetChildAtIndex', 'i', index);

export const indexOf = (ref: Ref) => ask<number>(ref, 'Accessible.GetIndexInParent');

/** What stands so many places behind a control, or before it. */
export async function siblingOf(ref: Ref, step: number): Promise<Ref | null> {
  const [outer, index] = await Promise.all([parentOf(ref), indexOf(ref)]);
  const at = index + step;
  return at >= 0 && at < (await childCountOf(outer)) ? childOf(outer, at) : null;
}

/** Lazarus puts all controls of a Qt group box into one pane that tells none of them. */
export const hidesParts = async (ref: Ref) =>
  (await roleOf(ref)) === ROLE.layeredPane && (await childCountOf(ref)) === 0;

/** Only where the children are known to be few. */
export const childrenOf = async (ref: Ref) =>
  (await ask<Ref[]>(ref, 'Accessible.GetChildren')).filter((child) => !isNothing(child));

/** Fields that hid their text when somebody looked. A password stays one when the person lets it show. */
const passwordFields = new Map<string, Ref>();

export const knownPasswordFields = (): Ref[] => [...passwordFields.values()];

export function notePasswordField(ref: Ref): void {
  passwordFields.set(ref.join(' '), ref);
}

export async function roleOf(ref: Ref): Promise<number> {
  const role = await ask<number>(ref, 'Accessible.GetRole');
  if (role === ROLE.passwordText) notePasswordField(ref);
  return role;
}

export const ofRoles = (refs: readonly Ref[], roles: readonly number[]) =>
  matching(refs, async (ref) => roles.includes(await roleOf(ref)));

/** Whether the field is for passwords, as far as it has told by now. Rejects when it is gone. */
export async function isPasswordField(ref: Ref): Promise<boolean> {
  await roleOf(ref);
  return passwordFields.has(ref.join(' '));
}

/** What a click does to a part of a web page: "click" where a script waits for it. */
export const actionOf = (ref: Ref) => ask<string>(ref, 'Action.GetName', 'i', 0).catch(() => '');

/** Named as in "Text". */
export const hasInterface = async (ref: Ref, name: string) =>
  (await ask<string[]>(ref, 'Accessible.GetInterfaces')).includes(`org.a11y.atspi.${name}`);

export const statesOf = (ref: Ref) => ask<States>(ref, 'Accessible.GetState');

/** Whether a control that could have the keyboard is still there. */
export const isAlive = async (control: Ref) =>
  hasState(await statesOf(control).catch(() => [0, 0]), STATE.focusable);

/** LibreOffice crashes when it is asked this of a shape whose document has just been closed. Its role stays known. */
const hasRelations = async (ref: Ref) =>
  !(await isLibreOffice(ref)) || OFFICE_CONTROLS.includes(await roleOf(ref));

export async function relatedTo(ref: Ref, relation: number): Promise<Ref[]> {
  if (!(await hasRelations(ref))) return [];
  const relations = await ask<[number, Ref[]][]>(ref, 'Accessible.GetRelationSet');
  return relations.filter(([kind]) => kind === relation).flatMap(([, targets]) => targets);
}

const applications = () => childrenOf(DESKTOP);

/** The programs that a process shows on the accessibility bus. */
export async function applicationsOf(pid: number): Promise<Ref[]> {
  return matching(
    await applications(),
    async ([program]) => (await processOf(program).catch(() => 0)) === pid,
  );
}

/**
 * The windows of a program. Browsers build their tree of controls only for somebody who asks for more than
 * names, so this asks for the attributes too.
 */
export async function framesOf(application: Ref): Promise<Ref[]> {
  const frames = await childrenOf(application);
  await Promise.all(frames.map(attributesOf));
  return frames;
}

/** Lets every program get ready to tell about its controls. */
export async function wakeApplications(isOwn: (pid: number) => boolean): Promise<void> {
  const all = await applications();
  await Promise.all(
    all.map(async (application) => {
      if (isOwn(await processOf(application[0]))) return;
      await toolkitOf(application);
      await framesOf(application);
    }),
  );
}

/** Pages name some parts after all that they hold, and patterns take very long for a row of a thousand pictures. */
const LONGEST_NAME = 500;

const textFrom = (ref: Ref, property: string) =>
  read<string>(ref, property)
    .then((text) => text.slice(0, LONGEST_NAME))
    .catch(() => '');

export async function nameOf(ref: Ref): Promise<string> {
  const name = await textFrom(ref, 'Accessible.Name');
  // GTK 4 names an empty text after its class.
  return name === 'GtkLabel' && (await isGtk4(ref)) ? '' : name;
}

export const descriptionOf = (ref: Ref) => textFrom(ref, 'Accessible.Description');

export const attributesOf = (ref: Ref): Promise<Record<string, string>> =>
  ask<Record<string, string>>(ref, 'Accessible.GetAttributes').catch(() => ({}));

/** Firefox tells a field for a time as a mere group. */
export const isTime = (attributes: Record<string, string>) => attributes['text-input-type'] === 'time';

export const isDateField = async (ref: Ref) =>
  (await roleOf(ref)) === ROLE.dateEditor || isTime(await attributesOf(ref));

/** Whether a part of a web page opens a menu or a list. */
export const opensPopup = async (ref: Ref) =>
  !['false', undefined].includes((await attributesOf(ref)).haspopup);

const toolkits = new Map<string, string>();

export async function toolkitOf([program]: Ref): Promise<string> {
  const known = toolkits.get(program);
  if (known) return known;
  const toolkit = await read<string>([program, ROOT], 'Application.ToolkitName').catch(() => '');
  toolkits.set(program, toolkit);
  return toolkit;
}

export const isBrowserToolkit = (toolkit: string) => /chromium|gecko|webkit/i.test(toolkit);

/** As far as somebody has asked before. */
export const knownToolkitOf = ([program]: Ref) => toolkits.get(program) ?? '';

export const isBrowser = async (ref: Ref) => isBrowserToolkit(await toolkitOf(ref));

const offices = new Map<string, boolean>();

export async function isLibreOffice([program]: Ref): Promise<boolean> {
  const known = offices.get(program) ?? processName(await processOf(program)).startsWith('soffice');
  offices.set(program, known);
  return known;
}

/** GTK 3 calls itself "gtk". */
export const isGtk4 = async (ref: Ref) => (await toolkitOf(ref)) === 'GTK';

const versions = new Map<string, Promise<string>>();

/** Since 4.14, GTK tells the places of controls without the padding of all that they stand in. */
export async function losesPadding(ref: Ref): Promise<boolean> {
  if (!(await isGtk4(ref))) return false;
  const [program] = ref;
  const version =
    versions.get(program) ?? read<string>([program, ROOT], 'Application.Version').catch(() => '');
  versions.set(program, version);
  return Number((await version).split('.')[1]) >= 14;
}
