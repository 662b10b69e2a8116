import { isBlur } from '@shared/annotations';
import type { StepState } from '@shared/records';
import { childrenOf, placementsFrom } from '@shared/steptree';

/**
 * The steps that undoing or redoing a change leads to: those on its other side, `to`, with what came into
 * the guide beside the change left in place. Applying a list trashes every live step that it leaves out.
 */
export function statesToApply(from: StepState[], to: StepState[], present: StepState[]): StepState[] {
  const start = new Map(from.map((state) => [state.id, state]));
  const current = new Map(present.map((state) => [state.id, state]));
  const states = to.map((state) => {
    const [before, now] = [start.get(state.id), current.get(state.id)];
    return before && now
      ? { ...state, ...pictureKept(before, state, now), ...textKept(before, state, now) }
      : state;
  });
  const arrived = arrivals(from, to, present);
  return arrived.length > 0 ? settle(states, arrived, present) : states;
}

/** Blurs that a scan added since hide secrets, and a picture that the change never touched may be newer now. */
function pictureKept(before: StepState, state: StepState, now: StepState): Partial<StepState> {
  if (now.imagePath !== state.imagePath) {
    if (before.imagePath !== state.imagePath) return {};
    const { imagePath, originalImagePath, annotations, click, crop } = now;
    return { imagePath, originalImagePath, annotations, click, crop };
  }
  const known = new Set([...before.annotations, ...state.annotations].map((mark) => mark.id));
  const added = now.annotations.filter((mark) => isBlur(mark) && !known.has(mark.id));
  return added.length > 0 ? { annotations: [...state.annotations, ...added] } : {};
}

/** What the person typed since stays. */
function textKept(before: StepState, state: StepState, now: StepState): Partial<StepState> {
  if (state.title === undefined) return {};
  return {
    title: now.title === before.title ? state.title : now.title,
    description: now.description === before.description ? state.description : now.description,
  };
}

const insertionOf = (state: StepState) => state.settings.sharedFrom?.insertId ?? '';

const isLive = (state: StepState) => state.deletedAt === null;

/** The linked copies that one side has and the other has not. */
function copiesOnlyIn(side: StepState[], other: StepState[]): Set<string> {
  const there = new Set(other.filter(isLive).map((state) => state.id));
  return new Set(side.filter((state) => isLive(state) && !there.has(state.id)).map(insertionOf));
}

/**
 * The steps that neither side of the change knows: captured since, for example. A linked copy has new steps
 * after each update of its set, and still comes and goes with the change that inserted it.
 */
function arrivals(from: StepState[], to: StepState[], present: StepState[]): StepState[] {
  const known = new Set([...from, ...to].map((state) => state.id));
  const going = copiesOnlyIn(from, to);
  const coming = copiesOnlyIn(to, from);
  return present
    .filter((state) => !known.has(state.id))
    .filter((state) => {
      const copy = insertionOf(state);
      return isLive(state) ? !copy || !going.has(copy) : copy !== '' && coming.has(copy);
    })
    .map((state) => ({ ...state, deletedAt: null }));
}

/** Puts each arrived step behind the sibling that it follows now. */
function settle(states: StepState[], arrived: StepState[], present: StepState[]): StepState[] {
  const all = [...states, ...arrived];
  const siblings = childrenOf(present.filter((state) => state.deletedAt === null));
  const lists = childrenOf(states.filter((state) => state.deletedAt === null));
  const live = new Set([...lists.values()].flat());
  const left = new Set(arrived.map((state) => state.id));
  for (const [parent, ids] of siblings) {
    for (const [place, id] of ids.entries()) {
      if (!left.delete(id)) continue;
      const under =
        parent !== null && (live.has(parent) || arrived.some((state) => state.id === parent)) ? parent : null;
      const list = lists.get(under) ?? [];
      const previous = ids.slice(0, place).findLast((sibling) => list.includes(sibling));
      list.splice(
        previous === undefined ? (place === 0 ? 0 : list.length) : list.indexOf(previous) + 1,
        0,
        id,
      );
      lists.set(under, list);
    }
  }
  for (const id of left) lists.get(null)!.push(id);
  const places = new Map(placementsFrom(lists).map((placement) => [placement.id, placement]));
  return all.map((state) => ({
    ...state,
    // The deleted steps keep their order, behind the live ones.
    ...(places.get(state.id) ?? { orderIndex: places.size + state.orderIndex }),
  }));
}
