interface Change {
  from: number;
  to: number;
  text: string;
}

/** The one stretch in which all changes lie. */
export function changeOf(base: string, changed: string): Change {
  const shorter = Math.min(base.length, changed.length);
  let from = 0;
  while (from < shorter && base[from] === changed[from]) from++;
  let rest = 0;
  while (rest < shorter - from && base.at(-1 - rest) === changed.at(-1 - rest)) rest++;
  return { from, to: base.length - rest, text: changed.slice(from, changed.length - rest) };
}

/** The text with what two people have changed in it at once; null when they did so in the same word. */
export function mergeTexts(base: string, own: string, other: string): string | null {
  const [first, last] = [changeOf(base, own), changeOf(base, other)].toSorted((a, b) => a.from - b.from) as [
    Change,
    Change,
  ];
  if (!/\s/.test(base.slice(first.to, last.from))) return null;
  const between = base.slice(first.to, last.from);
  return base.slice(0, first.from) + first.text + between + last.text + base.slice(last.to);
}
