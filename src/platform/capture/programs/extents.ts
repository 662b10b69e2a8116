// What toolkits tell wrongly or differently, put right: where controls are, whether they show, and their relations.
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { ask, askAll, type Ref } from './bus';
import { toScreen } from './placement';
import { RELATION, rolesOf } from './roles';
import { toolkitOf } from './toolkit';
import { UNMOVED } from './toolkits/base';
import { ancestorsOf, roleOf, statesOf, toldExtents } from './tree';

/** X11 has no wider windows. */
const WIDEST = 32_767;
/** Less can't be clicked. */
const SMALLEST = 3;
export const HIGHEST_INPUT = 64;
/** For the arrow of a drop-down list. */
export const ROOM_BESIDE = 60;
const HIGHEST_DRAWN = 3;
const NARROWEST_TEXT = 20;
const TYPED_INTO = ['ComboBox', 'Edit'].flatMap(rolesOf);

export const extentsOf = (ref: Ref) => extentsWithin(ref, ref);

/** Pages hide the real input, or leave it no room, and draw another one around it. */
export async function drawnExtentsOf(ref: Ref): Promise<PhysicalRect> {
  const own = await extentsOf(ref);
  const isTyped = TYPED_INTO.includes(await roleOf(ref));
  const isHidden = Math.min(own.width, own.height) < SMALLEST || (isTyped && own.width < NARROWEST_TEXT);
  for await (const above of isHidden ? ancestorsOf(ref, HIGHEST_DRAWN) : []) {
    const around = await extentsOf(above);
    if (around.height > HIGHEST_INPUT) break;
    if (around.height >= SMALLEST && around.width >= NARROWEST_TEXT) return around;
  }
  return own;
}

/** For the many children of one control, such as cells: spares two calls for each. */
export async function extentsWithin(parent: Ref, ref: Ref): Promise<PhysicalRect> {
  const toolkit = await toolkitOf(ref);
  const [told, shift, scale] = await Promise.all([
    toldExtents(ref, toolkit.space),
    shiftOf(parent),
    toolkit.scaleOf(parent).catch(() => 1),
  ]);
  // GTK 4 tells any numbers for the size of a page that has never been opened.
  const isSize = told.width >= 0 && told.width <= WIDEST;
  return toScreen({ ...shift, scale }, isSize ? told : { ...told, width: 0, height: 0 });
}

export async function childAt(ref: Ref, point: PhysicalPoint): Promise<Ref> {
  const { space } = await toolkitOf(ref);
  return ask<Ref>(ref, 'Component.GetAccessibleAtPoint', 'iiu', ...(await asTold(ref, point)), space);
}

export async function textOffsetAt(ref: Ref, point: PhysicalPoint): Promise<number> {
  const { space } = await toolkitOf(ref);
  return ask<number>(ref, 'Text.GetOffsetAtPoint', 'iiu', ...(await asTold(ref, point)), space);
}

export const textExtents = (ref: Ref, start: number, end: number) =>
  placeInText(ref, 'Text.GetRangeExtents', 'iiu', start, end);

export const letterExtents = (ref: Ref, at: number) => placeInText(ref, 'Text.GetCharacterExtents', 'iu', at);

async function placeInText(ref: Ref, question: string, types: string, ...part: number[]) {
  const { space } = await toolkitOf(ref);
  const [[x, y, width, height], shift] = await Promise.all([
    askAll<[number, number, number, number]>(ref, question, types, ...part, space),
    shiftOf(ref),
  ]);
  return toScreen({ ...shift, scale: 1 }, { x, y, width, height });
}

const shiftOf = async (ref: Ref) => (await toolkitOf(ref)).shiftOf(ref).catch(() => UNMOVED);

async function asTold(ref: Ref, { x, y }: PhysicalPoint): Promise<[number, number]> {
  const shift = await shiftOf(ref);
  return [x - shift.x, y - shift.y];
}

export async function isShown(ref: Ref): Promise<boolean> {
  const [toolkit, states] = await Promise.all([toolkitOf(ref), statesOf(ref)]);
  return toolkit.isShown(ref, states);
}

export async function relatedTo(ref: Ref, relation: keyof typeof RELATION): Promise<Ref[]> {
  const [toolkit, role] = await Promise.all([toolkitOf(ref), roleOf(ref)]);
  if (!toolkit.tellsRelations(role)) return [];
  const relations = await ask<[number, Ref[]][]>(ref, 'Accessible.GetRelationSet');
  return relations.filter(([kind]) => kind === RELATION[relation]).flatMap(([, targets]) => targets);
}
