import { matching } from '../matching';
import { processName } from '../processes';
import { relatedTo as related } from '../programs/extents';
import {
  ancestorsOf,
  applicationOf,
  attributesOf,
  childCountOf,
  childOf,
  indexOf,
  knownToolkitName,
  parentOf,
  roleOf,
  statesOf,
  nameOf as toldNameOf,
  toolkitNameOf,
} from '../programs/tree';
import { ask, processOf, type Ref, read } from './bus';
import { controlTypeOf, hasState, RELATION, ROLE, STATE } from './roles';

export {
  ancestorsOf,
  applicationOf,
  applicationsOf,
  attributesOf,
  childCountOf,
  childOf,
  childrenOf,
  descriptionOf,
  framesOf,
  hasInterface,
  indexOf,
  isNothing,
  isPasswordField,
  knownPasswordFields,
  notePasswordField,
  parentOf,
  roleOf,
  sameRef,
  statesOf,
  wakeApplications,
} from '../programs/tree';

const DEEPEST_CONTROL = 30;

export const DEEPEST_PAGE = 60;

export const toolkitOf = toolkitNameOf;

export const knownToolkitOf = knownToolkitName;

export const relatedTo = (ref: Ref, relation: number) =>
  related(
    ref,
    (Object.keys(RELATION) as (keyof typeof RELATION)[]).find((key) => RELATION[key] === relation)!,
  );

export async function nameOf(ref: Ref): Promise<string> {
  const name = await toldNameOf(ref);
  // GTK 4 names an empty text after its class.
  return name === 'GtkLabel' && (await isGtk4(ref)) ? '' : name;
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

/** What stands so many places behind a control, or before it. */
export async function siblingOf(ref: Ref, step: number): Promise<Ref | null> {
  const [outer, index] = await Promise.all([parentOf(ref), indexOf(ref)]);
  const at = index + step;
  return at >= 0 && at < (await childCountOf(outer)) ? childOf(outer, at) : null;
}

/** Lazarus puts all controls of a Qt group box into one pane that tells none of them. */
export const hidesParts = async (ref: Ref) =>
  (await roleOf(ref)) === ROLE.layeredPane && (await childCountOf(ref)) === 0;

export const ofRoles = (refs: readonly Ref[], roles: readonly number[]) =>
  matching(refs, async (ref) => roles.includes(await roleOf(ref)));

/** What a click does to a part of a web page: "click" where a script waits for it. */
export const actionOf = (ref: Ref) => ask<string>(ref, 'Action.GetName', 'i', 0).catch(() => '');

/** Whether a control that could have the keyboard is still there. */
export const isAlive = async (control: Ref) =>
  hasState(await statesOf(control).catch(() => [0, 0]), STATE.focusable);

/** Firefox tells a field for a time as a mere group. */
export const isTime = (attributes: Record<string, string>) => attributes['text-input-type'] === 'time';

export const isDateField = async (ref: Ref) =>
  (await roleOf(ref)) === ROLE.dateEditor || isTime(await attributesOf(ref));

/** Whether a part of a web page opens a menu or a list. */
export const opensPopup = async (ref: Ref) =>
  !['false', undefined].includes((await attributesOf(ref)).haspopup);

export const isBrowserToolkit = (toolkit: string) => /chromium|gecko|webkit/i.test(toolkit);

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
    versions.get(program) ?? read<string>(applicationOf(ref), 'Application.Version').catch(() => '');
  versions.set(program, version);
  return Number((await version).split('.')[1]) >= 14;
}
