import { isBlur } from '@shared/annotations';
import type { StepState } from '@shared/records';
import { childrenOf, placementsFrom } from '@shared/steptree';
import { keepSame } from '@/lib/keepSame';

/**
 * The steps that undoing or redoing a change leads to: those on its other side, `to`, with what came into
 * the guide beside the change left in place. Applying a list trashes every live step that it leaves out.
 */
export function statesToApply(from: StepState[], to: StepState[], present: StepState[]): StepState[] {
  const start = new Map(from.map((state) => [state.id, state]));
  const current = new Map(present.map((state) => [state.id, state]));
  const states = to.map((state) => {
    const [before, now] = [start.get(state.id) ?? state, current.get(state.id)];
    return now
      ? {
          ...state,
          ...pictureKept(before, state, now),
          ...textKept(before, state, now),
          ...settingsKept(before, state, now),
        }
      : state;
  });
  const arrived = arrivals(from, to, present);
  return arrived.length > 0 ? settle(states, arrived, present) : states;
}

type Kept = (before: StepState, state: StepState, now: StepState) => Partial<StepState>;

/** Blurs that a scan added since hide secrets, and a picture that the change never touched may be newer now. */
const pictureKept: Kept = (before, state, now) => {
  if (now.imagePath !== state.imagePath) {
    if (before.imagePath !== state.imagePath) return {};
    const { imagePath, originalImagePath, annotations, click, crop } = now;
    return { imagePath, originalImagePath, annotations, click, crop };
  }
  const known = new Set([...before.annotations, ...state.annotations].map((mark) => mark.id));
  const added = now.annotations.filter((mark) => isBlur(mark) && !known.has(mark.id));
  return added.length > 0 ? { annotations: [...state.annotations, ...added] } : {};
};

/** What the person typed since stays. */
const textKept: Kept = (before, state, now) => {
  if (state.title === undefined) return {};
  return {
    title: now.title === before.title ? state.title : now.title,
    description: now.description === before.description ? state.description : now.description,
  };
};

/** Every state holds all settings, but the texts of callouts are typed, and choices follow an updated linked copy. */
const settingsKept: Kept = (before, state, now) => {
  const { branches } = before.settings;
  const sameChoices = keepSame(branches, state.settings.branches) === branches;
  const textBlocks = state.settings.textBlocks.map((callout) => {
    const twinIn = ({ settings }: StepState) => settings.textBlocks.find(({ id }) => id === callout.id);
    const [start, typed] = [twinIn(before) ?? callout, twinIn(now)];
    if (!typed) return callout;
    const kept = (field: 'title' | 'description') => (typed[field] === start[field] ? callout : typed)[field];
    return { ...callout, title: kept('title'), description: kept('description') };
  });
  return {
    settings: { ...state.settings, textBlocks, ...(sameChoices && { branches: now.settings.branches }) },
  };
};

const insertionOf = (state: StepState) => state.settings.sharedFrom?.insertId ?? '';

const isLive = (state: StepState) => state.deletedAt === null;

/** The linked copies that one side has and the other has not. */
function copiesOnlyIn(side: StepState[], other: StepState[]): Set<string> {
  const there = new Set(other.filter(isLive).flatMap((state) => [state.id, insertionOf(state)]));
  const only = side.filter((state) => isLive(state) && !there.has(state.id)).map(insertionOf);
  return new Set(only.filter((copy) => !there.has(copy)));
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

/**
 * Puts each arrived step behind the sibling that it follows now, in the place of one that is gone, as sync gives a
 * guide new steps. Those at the end stay at the end.
 */
function settle(states: StepState[], arrived: StepState[], present: StepState[]): StepState[] {
  const isNew = new Set(arrived.map((state) => state.id));
  const existing = new Set(present.map((state) => state.id));
  const lists = childrenOf(states.filter(isLive));
  const there = new Set([...isNew, ...[...lists.values()].flat()]);
  const now = childrenOf([...present.filter((state) => isLive(state) && !isNew.has(state.id)), ...arrived]);
  for (const [parent, siblings] of now) {
    const home = parent !== null && there.has(parent) ? parent : null;
    const list = lists.get(home) ?? [];
    const lastOld = siblings.findLastIndex((id) => !isNew.has(id));
    for (const [place, id] of siblings.entries()) {
      if (!isNew.has(id)) continue;
      const previous = siblings.slice(0, place).findLast((sibling) => list.includes(sibling));
      const at = previous === undefined ? 0 : list.indexOf(previous) + 1;
      const follower = list[at];
      if (follower !== undefined && !existing.has(follower)) list[at] = id;
      else list.splice(place > lastOld ? list.length : at, 0, id);
    }
    lists.set(home, list);
  }
  const places = new Map(placementsFrom(lists).map((placement) => [placement.id, placement]));
  return [...states, ...arrived].map((state) => ({
    ...state,
    // The deleted steps keep their order, behind the live ones.
    ...(places.get(state.id) ?? { orderIndex: places.size + state.orderIndex }),
  }));
}
