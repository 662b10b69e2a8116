// Walks another program's AT-SPI tree.
import { ask, processOf, REGISTRY, type Ref, read } from './bus';
import { bits, hasState, ROLE, STATE, type States } from './roles';

const DESKTOP: Ref = [REGISTRY, '/org/a11y/atspi/accessible/root'];
const NOTHING = '/org/a11y/atspi/null';

export const isNothing = (ref: Ref) => ref[1] === NOTHING;

export const childrenOf = async (ref: Ref) =>
  (await ask<Ref[]>(ref, 'Accessible.GetChildren')).filter((child) => !isNothing(child));

/** Fields that hid their text when somebody looked. A password stays one when the person lets it show. */
const passwordFields = new Map<string, Ref>();

export const knownPasswordFields = (): Ref[] => [...passwordFields.values()];

export async function roleOf(ref: Ref): Promise<number> {
  const role = await ask<number>(ref, 'Accessible.GetRole');
  if (role === ROLE.passwordText) passwordFields.set(ref.join(' '), ref);
  return role;
}

/** Whether the field is for passwords, as far as it has told by now. Rejects when it is gone. */
export async function isPasswordField(ref: Ref): Promise<boolean> {
  await roleOf(ref);
  return passwordFields.has(ref.join(' '));
}

export const statesOf = (ref: Ref) => ask<States>(ref, 'Accessible.GetState');

const applications = () => childrenOf(DESKTOP);

/** The programs that a process shows on the accessibility bus. */
export async function applicationsOf(pid: number): Promise<Ref[]> {
  const all = await applications();
  const pids = await Promise.all(all.map(([program]) => processOf(program).catch(() => 0)));
  return all.filter((_, index) => pids[index] === pid);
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
      if (!isOwn(await processOf(application[0]))) await framesOf(application);
    }),
  );
}

interface Wanted {
  /** Any of these; all kinds when left out. */
  roles?: readonly number[];
  states?: readonly number[];
}

const MATCH_ALL = 1;
const MATCH_ANY = 2;
const DOCUMENT_ORDER = 1;
const MOST_WALKED = 2000;

/** The controls within a window that are on the screen just now, in reading order. */
export async function visibleControls(
  frame: Ref,
  { roles = [], states = [] }: Wanted = {},
  limit = 0,
): Promise<Ref[]> {
  const all = [STATE.showing, ...states];
  const rule = [bits(all, 2), MATCH_ALL, {}, MATCH_ALL, bits(roles, 5), MATCH_ANY, [], MATCH_ALL, false];
  try {
    return await ask<Ref[]>(
      frame,
      'Collection.GetMatches',
      '(aiia{ss}iaiiasib)uib',
      rule,
      DOCUMENT_ORDER,
      limit,
      true,
    );
  } catch {
    return walk(frame, all, new Set(roles), limit);
  }
}

/** For programs that cannot search by themselves. */
async function walk(frame: Ref, states: number[], roles: Set<number>, limit: number): Promise<Ref[]> {
  // This one toolkit never says that a control is showing.
  const shown = (await toolkitOf(frame)) === 'GTK' ? STATE.visible : STATE.showing;
  const needed = states.map((state) => (state === STATE.showing ? shown : state));
  let visited = 0;
  const visit = async (ref: Ref): Promise<Ref[]> => {
    if (++visited > MOST_WALKED) return [];
    const [children, role, own] = await Promise.all([childrenOf(ref), roleOf(ref), statesOf(ref)]);
    if (!hasState(own, shown)) return [];
    const wanted = needed.every((state) => hasState(own, state)) && (roles.size === 0 || roles.has(role));
    const below = await Promise.all(children.map((child) => visit(child).catch(() => [])));
    return [...(wanted ? [ref] : []), ...below.flat()];
  };
  const found = await visit(frame).catch(() => []);
  return limit > 0 ? found.slice(0, limit) : found;
}

export const nameOf = (ref: Ref) => read<string>(ref, 'Accessible.Name').catch(() => '');

export const attributesOf = (ref: Ref): Promise<Record<string, string>> =>
  ask<Record<string, string>>(ref, 'Accessible.GetAttributes').catch(() => ({}));

const toolkits = new Map<string, string>();

export async function toolkitOf([program]: Ref): Promise<string> {
  const known = toolkits.get(program);
  if (known) return known;
  const root: Ref = [program, '/org/a11y/atspi/accessible/root'];
  const toolkit = await read<string>(root, 'Application.ToolkitName').catch(() => '');
  toolkits.set(program, toolkit);
  return toolkit;
}

const BROWSERS = /chromium|gecko|webkit/i;

export const isBrowser = async (ref: Ref) => BROWSERS.test(await toolkitOf(ref));
