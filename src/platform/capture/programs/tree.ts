// Reads single parts of another program's AT-SPI tree, as the program tells them.
import type { PhysicalRect } from '../../types';
import { matching } from '../matching';
import { ask, processOf, REGISTRY, type Ref, read } from './bus';
import { busMap } from './busMaps';
import { bits, ROLE, type States } from './roles';

const ROOT = '/org/a11y/atspi/accessible/root';
const DESKTOP: Ref = [REGISTRY, ROOT];
const NOTHING = '/org/a11y/atspi/null';
/** Pages name some parts after all that they hold, and patterns take very long for a row of a thousand pictures. */
const LONGEST_NAME = 500;
const DEEPEST = 60;

export const sameRef = (a: Ref | null, b: Ref) => a !== null && a[0] === b[0] && a[1] === b[1];

export const isNothing = (ref: Ref) => ref[1] === NOTHING;

export const applicationOf = ([program]: Ref): Ref => [program, ROOT];

export const parentOf = (ref: Ref) => read<Ref>(ref, 'Accessible.Parent');

/** What stands around a control, the nearest first. */
export async function* ancestorsOf(ref: Ref, most = DEEPEST): AsyncGenerator<Ref> {
  let above = ref;
  for (let step = 0; step < most; step++) {
    above = await parentOf(above);
    if (isNothing(above)) return;
    yield above;
  }
}

/** The nearest of these roles around a control. */
export async function holderOf(ref: Ref, roles: readonly number[], most?: number): Promise<Ref | null> {
  for await (const above of ancestorsOf(ref, most)) if (roles.includes(await roleOf(above))) return above;
  return null;
}

export async function isWithin(part: Ref, whole: Ref): Promise<boolean> {
  if (sameRef(part, whole)) return true;
  for await (const above of ancestorsOf(part)) if (sameRef(above, whole)) return true;
  return false;
}

/** A spreadsheet's count overflows, which shows as a negative one. */
export const childCountOf = async (ref: Ref) => (await read<number>(ref, 'Accessible.ChildCount')) >>> 0;

/** No other table has so many cells. */
export const FEWEST_SHEET_CELLS = 100_000_000;

/** Whether it is the table of a spreadsheet, whose cells are never to be listed. */
export const isSheet = async (table: Ref) => (await childCountOf(table)) >= FEWEST_SHEET_CELLS;

export const childOf = (parent: Ref, index: number) =>
  ask<Ref>(parent, 'Accessible.GetChildAtIndex', 'i', index);

export const indexOf = (ref: Ref) => ask<number>(ref, 'Accessible.GetIndexInParent');

/** What its parent lists behind a part; null for the last one. */
export async function nextOf(ref: Ref): Promise<Ref | null> {
  const next = await childOf(await parentOf(ref), (await indexOf(ref)) + 1).catch(() => null);
  return next && !isNothing(next) ? next : null;
}

/** Only where the children are known to be few. */
export async function childrenOf(ref: Ref): Promise<Ref[]> {
  const listed = await ask<Ref[]>(ref, 'Accessible.GetChildren');
  // The holder of a panel that belongs to another process lists nothing, but counts it and tells it by its place.
  const isHolder = listed.length === 0 && (await childCountOf(ref)) === 1;
  return (isHolder ? [await childOf(ref, 0)] : listed).filter((child) => !isNothing(child));
}

const MATCH_ALL = 1;
const MATCH_ANY = 2;
const DOCUMENT_ORDER = 1;

/** Only for pages, and for a small branch or a low limit. */
export function matchesIn(
  ref: Ref,
  {
    states = [],
    roles = [],
    limit,
  }: { states?: readonly number[]; roles?: readonly number[]; limit: number },
): Promise<Ref[]> {
  const rule = [bits(states, 2), MATCH_ALL, {}, MATCH_ALL, bits(roles, 5), MATCH_ANY, [], MATCH_ALL, false];
  const request = [rule, DOCUMENT_ORDER, limit, true];
  return ask<Ref[]>(ref, 'Collection.GetMatches', '(aiia{ss}iaiiasib)uib', ...request);
}

/** What got the keyboard last in each program. */
export const lastFocus = busMap<Ref>();

/** Fields that hid their text when somebody looked. A password stays one when the person lets it show. */
const passwordFields = busMap<true>();

export const notePasswordField = (ref: Ref) => void passwordFields.set(ref.join(' '), true);

export async function roleOf(ref: Ref): Promise<number> {
  const role = await ask<number>(ref, 'Accessible.GetRole');
  if (role === ROLE.passwordText) notePasswordField(ref);
  return role;
}

/** Whether the field is for passwords, as far as it has told by now. Rejects when it is gone. */
export async function isPasswordField(ref: Ref): Promise<boolean> {
  await roleOf(ref);
  return passwordFields.has(ref.join(' '));
}

/** Named as in "Text". */
export const hasInterface = async (ref: Ref, name: string) =>
  (await ask<string[]>(ref, 'Accessible.GetInterfaces')).includes(`org.a11y.atspi.${name}`);

export const statesOf = (ref: Ref) => ask<States>(ref, 'Accessible.GetState');

const textFrom = (ref: Ref, property: string) =>
  read<string>(ref, property)
    .then((text) => text.slice(0, LONGEST_NAME))
    .catch(() => '');

export const nameOf = (ref: Ref) => textFrom(ref, 'Accessible.Name');

export const descriptionOf = (ref: Ref) => textFrom(ref, 'Accessible.Description');

export const attributesOf = (ref: Ref): Promise<Record<string, string>> =>
  ask<Record<string, string>>(ref, 'Accessible.GetAttributes').catch(() => ({}));

/** What coordinates count from. */
export const SPACE = { screen: 0, window: 1 } as const;

/** Before any correction: `extentsOf` says where a control really stands. */
export async function toldExtents(ref: Ref, space: number = SPACE.screen): Promise<PhysicalRect> {
  const [x, y, width, height] = await ask<[number, number, number, number]>(
    ref,
    'Component.GetExtents',
    'u',
    space,
  );
  return { x, y, width, height };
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
  await Promise.all(
    (await applications()).map(async (application) => {
      if (isOwn(await processOf(application[0]))) return;
      await toolkitNameOf(application);
      await framesOf(application);
    }),
  );
}

const toolkits = busMap<string>();

/** As in "gtk" for GTK 3, "GTK" for GTK 4, "Qt", "Gecko" or "Chromium". */
export async function toolkitNameOf([program]: Ref): Promise<string> {
  const known = toolkits.get(program);
  if (known !== undefined) return known;
  // A program that is too busy to answer now is asked again.
  const toolkit = await read<string>([program, ROOT], 'Application.ToolkitName').catch(() => undefined);
  if (toolkit !== undefined) toolkits.set(program, toolkit);
  return toolkit ?? '';
}
