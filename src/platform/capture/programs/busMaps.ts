const maps: Map<string, unknown>[] = [];

/** For what is known of programs and their controls, by their names on the accessibility bus. */
export function busMap<T>(): Map<string, T> {
  const map = new Map<string, T>();
  maps.push(map);
  return map;
}

/** Another bus gives the same names to other programs. */
export function emptyBusMaps(): void {
  for (const map of maps) map.clear();
}
