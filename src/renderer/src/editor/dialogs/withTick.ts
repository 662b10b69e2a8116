/** The ticked ids after one of them was ticked or unticked. */
export function withTick(ids: readonly string[], id: string, ticked: boolean): string[] {
  const others = ids.filter((other) => other !== id);
  return ticked ? [...others, id] : others;
}
