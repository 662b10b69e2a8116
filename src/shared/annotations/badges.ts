import type { Annotation } from '.';

const badgesOf = (list: readonly Annotation[]) => list.filter((a) => a.kind === 'badge');

export function nextBadgeValue(list: readonly Annotation[]): number {
  return Math.max(0, ...badgesOf(list).map(({ value }) => value)) + 1;
}

/** Numbers the badges in reading order; the list keeps its order. */
export function renumberBadges(list: readonly Annotation[]): Annotation[] {
  const order = badgesOf(list).sort((a, b) => (Math.abs(a.y - b.y) > a.size ? a.y - b.y : a.x - b.x));
  return list.map((a) => (a.kind === 'badge' ? { ...a, value: order.indexOf(a) + 1 } : a));
}
