/**
 * The pressed key in lower case. Cyrillic, Arabic and other layouts have no Latin letters for a shortcut:
 * there the letter counts that a Latin layout has at the same place.
 */
export function shortcutKey({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  const isForeign = /^(?!\p{Script=Latin})\p{Letter}/u.test(key);
  const letter = isForeign ? /^Key([A-Z])$/.exec(code)?.[1] : undefined;
  return (letter ?? key).toLowerCase();
}
