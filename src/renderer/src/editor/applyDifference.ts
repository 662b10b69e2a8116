import { isBlur } from '@shared/annotations';
import { applyOrder, type Lists } from '@shared/applyOrder';
import type { StepState } from '@shared/records';
import { childrenOf, placementsFrom, type TreeItem } from '@shared/steptree';
import { hasIds, isSame } from '@/lib/keepSame';

/**
 * The guide's present steps with the difference between two earlier states of them applied. All else stays as it
 * is, and so does what was changed again since. Answers `present` itself when nothing is left to apply.
 */
export function applyDifference(from: StepState[], to: StepState[], present: StepState[]): StepState[] {
  if (from === to) return present;
  const [starts, ends, now] = [byId(from), byId(to), byId(present)];
  const [before, after] = withRenewedCopies([from, to], present).map(liveOrder) as [Lists, Lists];
  const order = liveOrder(present);
  const placements = placementsFrom(applyOrder(before, after, order, (id) => now.has(id)));
  const isMoved = !isSame(placementsFrom(order), placements);
  const places = byId(placements);
  const spots = isMoved ? withDeleted(placements, present) : new Map<string, number>();
  const rewritten = rewrittenCopies(starts, ends, present);
  const steps = present.flatMap((state) => {
    const [start, end, place] = [starts.get(state.id), ends.get(state.id), places.get(state.id)];
    const isOwn = rewritten.has(end?.settings.sharedFrom?.insertId);
    const goal = isOwn && end ? { ...end, settings: { ...end.settings, sharedFrom: null } } : end;
    const step = place && start && goal && start !== goal ? applyToStep(start, goal, state) : state;
    if (!isMoved) return step;
    const orderIndex = spots.get(state.id)!;
    if (place) return { ...step, parentId: place.parentId, orderIndex, deletedAt: null };
    // Live steps that a list leaves out are trashed with it.
    const deletedAt = state.deletedAt ?? end?.deletedAt;
    return deletedAt ? { ...state, deletedAt, orderIndex } : [];
  });
  return isSame(present, steps) ? present : steps;
}

/** The places of all steps. A deleted one stays behind the step that it followed, where a restore shows it again. */
function withDeleted(placements: TreeItem[], present: StepState[]): Map<string, number> {
  const followers = new Map<string | null, string[]>(
    [null, ...placements.map(({ id }) => id)].map((id) => [id, []]),
  );
  let last: string | null = null;
  for (const { id } of present) {
    if (followers.has(id)) last = id;
    else followers.get(last)!.push(id);
  }
  const order = [...followers].flat(2).filter((id) => id !== null);
  return new Map(order.map((id, place) => [id, place]));
}

/** Copies that would be linked again though somebody has changed them: their set would replace what is new. */
function rewrittenCopies(starts: States, ends: States, present: StepState[]): Set<string | undefined> {
  return new Set(
    present.flatMap((state) => {
      const [start, link] = [starts.get(state.id), ends.get(state.id)?.settings.sharedFrom];
      if (!start || !link || start.settings.sharedFrom) return [];
      return isSame(shownBy(start), shownBy(state)) ? [] : link.insertId;
    }),
  );
}

/** What a linked step gets from its set. */
function shownBy({ title, description, skipped, settings, ...state }: StepState) {
  const { imagePath, annotations, crop, click } = state;
  const shown = { title, description, skipped, imagePath, annotations, crop, click };
  return { ...shown, settings: { ...settings, sharedFrom: null } };
}

type States = ReadonlyMap<string, StepState>;

const byId = <T extends { id: string }>(list: T[]) => new Map(list.map((member) => [member.id, member]));

const isLive = (state: StepState) => state.deletedAt === null;

const liveOrder = (states: StepState[]): Lists => childrenOf(states.filter(isLive));

/** A linked copy gets new steps when its set changes: a side that had the copy then has these, in its place. */
function withRenewedCopies(sides: StepState[][], present: StepState[]): StepState[][] {
  const copies = new Map<string | null, string>();
  for (const { id, settings } of [...sides.flat(), ...present])
    if (settings.sharedFrom) copies.set(id, settings.sharedFrom.insertId);
  const isRoot = ({ id, parentId }: StepState) => copies.has(id) && copies.get(parentId) !== copies.get(id);
  const known = byId(sides.flat());
  const renewed = present.filter(({ id }) => copies.has(id) && !known.has(id));
  const roots = sides.map((side) => side.filter((state) => isLive(state) && isRoot(state)));
  const isLasting = ({ id }: StepState) => roots.every((side) => side.some((root) => root.id === id));
  return sides.map((side, index) => {
    const own = roots[index]!;
    // Only a root that neither came nor went with the change tells where the copy was on both sides.
    const last = new Map([...own, ...own.filter(isLasting)].map((root) => [copies.get(root.id), root]));
    const added = renewed.flatMap((state) => {
      const root = last.get(copies.get(state.id));
      if (!root) return [];
      return isRoot(state) ? { ...state, parentId: root.parentId, orderIndex: root.orderIndex } : state;
    });
    return [...side, ...added];
  });
}

const PICTURE = ['imagePath', 'originalImagePath', 'annotations', 'click', 'crop', 'controlBounds'];

const pictureOf = (state: StepState): Partial<StepState> =>
  Object.fromEntries(Object.entries(state).filter(([field]) => PICTURE.includes(field)));

/** All but its place, which depends on the other steps. What is drawn on a picture belongs to that one alone. */
function applyToStep(from: StepState, to: StepState, now: StepState): StepState {
  const { parentId, orderIndex, deletedAt } = now;
  const isSamePicture = from.imagePath === to.imagePath && from.imagePath === now.imagePath;
  const picture = isSamePicture ? {} : pictureOf(now.imagePath === from.imagePath ? to : now);
  const settings = applyFields(from.settings, to.settings, now.settings);
  return { ...applyFields(from, to, now), ...picture, settings, parentId, orderIndex, deletedAt };
}

function applyFields<T extends object>(from: T, to: T, now: T): T {
  const fields = { ...now };
  for (const key of Object.keys({ ...from, ...to }) as (keyof T)[]) {
    if (isSame(from[key], to[key])) continue;
    fields[key] = applyValue(from[key], to[key], now[key]) as T[keyof T];
    if (fields[key] === undefined) delete fields[key];
  }
  return fields;
}

/**
 * Callouts, choices and marks are told by their ids; any other value is replaced as a whole. A blur that was changed since
 * is another one: going back would uncover what it hides by now.
 */
function applyValue(from: unknown, to: unknown, now: unknown): unknown {
  if (isSame(from, now)) return to;
  if (!hasIds(from) || !hasIds(to) || !hasIds(now)) return now;
  const [starts, ends, members] = [byId(from), byId(to), byId(now)];
  for (const [id, member] of members)
    if (isBlur(member) && !isSame(starts.get(id), member)) for (const side of [starts, ends]) side.delete(id);
  const [before, after, order] = [starts, ends, members].map((side) => new Map([[null, [...side.keys()]]]));
  return applyOrder(before!, after!, order!)
    .get(null)!
    .map((id) => {
      const [start, end, member] = [starts.get(id), ends.get(id), members.get(id)];
      return start && end && member ? applyFields(start, end, member) : (member ?? end);
    });
}
