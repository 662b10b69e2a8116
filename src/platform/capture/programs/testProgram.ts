// Stands in for `bus.ts` in tests and plays a program that scripts/recordProgram.mjs has written down, or a part of one.
import { unionRects } from '@shared/rects';
import type { PhysicalPoint } from '../../types';
import { holds } from '../rects';
import type { DesktopWindow } from '../screen/windows';
import type { AccessibilityEvent, Ref } from './bus';
import { bits, hasState, ROLE, rolesOf, STATE, type States } from './roles';

/** What a program tells of a part, in the terms of the accessibility bus. */
export interface Part {
  /** What it says that it stands in. */
  parent: string;
  /** What lists it, where that is something else; empty for nothing. */
  listedBy?: string;
  role: number;
  name?: string;
  description?: string;
  /** From the left, from the top, width and height. */
  bounds?: number[];
  /** When left out, it shows, can get the keyboard and, as a field, be typed into. */
  states?: number[];
  attributes?: Record<string, string>;
  interfaces?: string[];
  relations?: [kind: number, parts: string[]][];
  /** Of more children than it can list. */
  count?: number;
  /** It holds a panel of another process, which it counts but does not list. */
  isSocket?: boolean;
  /** Of a web page. */
  address?: string;
  text?: string;
  /** Where the text stands, and each of its letters. */
  textBounds?: number[];
  letters?: number[][];
}

export type Parts = Record<string, Part>;

export const REGISTRY = 'registry';
export const ROOT = '/org/a11y/atspi/accessible/root';
const NOTHING = '/org/a11y/atspi/null';

const APPLICATION: Part = { parent: NOTHING, role: ROLE.application, bounds: [0, 0, 0, 0] };

export const program = {
  name: '',
  toolkit: '',
  version: '',
  parts: {} as Parts,
  focused: '',
  /** What it does before it answers. */
  beforeAnswer: async (_path: string, _question: string): Promise<unknown> => undefined,
  tell: (_: AccessibilityEvent) => {},
};

const AT_REST = { ...program };
let played = 0;

/** Starts another program, in the place of the one before. Answers its window. */
export function play({ window, ...recorded }: Partial<typeof program> & { window?: Partial<DesktopWindow> }) {
  played++;
  Object.assign(program, AT_REST, { name: `:1.${played}` }, recorded);
  program.parts = { ...program.parts, [ROOT]: APPLICATION };
  const bounds = { x: 0, y: 0, width: 900, height: 600 };
  return { handle: played, pid: process.pid, processName: '', title: '', bounds, ...window };
}

export const ref = (path: string): Ref => [program.name, path];

const listed = (path: string) =>
  Object.keys(program.parts).filter((one) => {
    const { parent, listedBy = parent } = program.parts[one]!;
    return listedBy === path;
  });

const below = (path: string): string[] => listed(path).flatMap((one) => [one, ...below(one)]);

const rectOf = ([x = 0, y = 0, width = 0, height = 0]: readonly number[] = []) => ({ x, y, width, height });

function statesOf(path: string): States {
  const { role, states } = program.parts[path]!;
  const usual = [STATE.showing, STATE.visible, STATE.focusable];
  const own = states ?? (rolesOf('Edit').includes(role) ? [...usual, STATE.editable] : usual);
  const [low = 0, high = 0] = bits(path === program.focused ? [...own, STATE.focused] : own, 2);
  return [low, high];
}

const isShownAt = (path: string, point: PhysicalPoint) =>
  hasState(statesOf(path), STATE.showing) && holds(rectOf(program.parts[path]!.bounds), point);

const includes = (asked: readonly number[], own: readonly number[]) =>
  asked.every((word, at) => (word & own[at]!) === word);

function matchesIn(path: string, [states, , , , roles]: number[][], most: number): Ref[] {
  const isOne = (one: string) =>
    includes(states!, statesOf(one)) &&
    (roles!.every((word) => word === 0) || includes(bits([program.parts[one]!.role], 5), roles!));
  return below(path).filter(isOne).slice(0, most).map(ref);
}

/** Those left undefined fail. */
function answersOf(path: string, part: Part, asked: unknown[]): Record<string, () => unknown> {
  const { text, letters, bounds } = part;
  const [x, y, most] = asked as [number, number, number];
  const children = listed(path);
  const interfaces = part.interfaces ?? (text === undefined ? [] : ['Text']);
  return {
    'Accessible.ChildCount': () => part.count ?? children.length,
    'Accessible.Description': () => part.description ?? '',
    'Accessible.GetAttributes': () => part.attributes ?? {},
    'Accessible.GetChildAtIndex': () => ref(children[x] ?? NOTHING),
    'Accessible.GetChildren': () => (part.count ? undefined : part.isSocket ? [] : children.map(ref)),
    'Accessible.GetIndexInParent': () => listed(part.parent).indexOf(path),
    'Accessible.GetInterfaces': () => interfaces.map((name) => `org.a11y.atspi.${name}`),
    'Accessible.GetRelationSet': () => (part.relations ?? []).map(([kind, parts]) => [kind, parts.map(ref)]),
    'Accessible.GetRole': () => part.role,
    'Accessible.GetState': () => statesOf(path),
    'Accessible.Name': () => part.name ?? '',
    'Accessible.Parent': () => ref(part.parent),
    'Application.ToolkitName': () => program.toolkit,
    'Application.Version': () => program.version,
    'Collection.GetMatches': () => matchesIn(path, asked[0] as number[][], most),
    'Component.Contains': () => bounds && holds(rectOf(bounds), { x, y }),
    'Component.GetAccessibleAtPoint': () =>
      ref(children.findLast((one) => isShownAt(one, { x, y })) ?? NOTHING),
    'Component.GetExtents': () => bounds,
    'Document.GetAttributes': () => ({ URI: part.address }),
    'Text.CaretOffset': () => text?.length,
    'Text.CharacterCount': () => text?.length,
    'Text.GetCharacterExtents': () => letters?.[x],
    'Text.GetOffsetAtPoint': () => letters?.findIndex((letter) => holds(rectOf(letter), { x, y })),
    'Text.GetRangeExtents': () =>
      (y - x === text?.length && part.textBounds) ||
      (letters && Object.values(unionRects(letters.slice(x, y).map(rectOf))!)),
    // The bus ends a text at a zero.
    'Text.GetText': () => text?.slice(x, y < 0 ? undefined : y).split('\0')[0],
  };
}

export async function ask([owner, path]: Ref, question: string, _types = '', ...asked: unknown[]) {
  if (owner === REGISTRY) return [ref(ROOT)];
  await program.beforeAnswer(path, question);
  const part = owner === program.name ? program.parts[path] : undefined;
  const answer = part && answersOf(path, part, asked)[question]?.();
  if (answer === undefined) throw new Error(`${path} does not answer ${question}`);
  return answer;
}

export const askAll = ask;
export const read = ask;
export const askingOnce = <T>(work: () => T) => work();
export const processOf = async () => process.pid;

export async function listen(_: unknown, listener: typeof program.tell) {
  program.tell = listener;
  return () => {};
}
