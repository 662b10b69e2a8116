/**
 * What OCR with English data makes of marked letters, by the plain letter: measured on names in several fonts,
 * sizes and weights. Case counts, or "Voß" would be found in every "vor". A blank in front: it may also be lost.
 */
const READINGS: Record<string, string> = {
  a: 'é éa d g',
  ae: 'ee se e a',
  c: 'g ¢',
  e: 'é g',
  i: 'f l',
  l: 't i £',
  n: 'fi ii ri i',
  o: 'é 6 d g @ o6 oé',
  r: 'f F',
  s: '$ s$',
  ss: ' B R BB RR Bl lR lB fR fl fi ll l f i 3 8 B3 f3 l3 f8 ®',
  u: 'i ii iu ui ti li l G',
};

const SIGNS: Record<string, string> = { '€': '¢ £ C 6 e E', '–': '— -', '—': '– -' };

/** What Unicode does not take apart into a plain letter and its mark. */
const PLAIN: Record<string, string> = {
  ...{ ß: 'ss', æ: 'ae', œ: 'oe', '’': "'" },
  ...{ ø: 'o', ł: 'l', đ: 'd', ð: 'd', ı: 'i' },
};

export const inBothCases = (text: string) => [...new Set([text, text.toLowerCase(), text.toUpperCase()])];

/** What else than itself a letter is often read as: nothing for most. */
export function usualReadings(letter: string): string[] {
  if (SIGNS[letter]) return SIGNS[letter].split(' ');
  const small = letter.toLowerCase();
  const plain = PLAIN[small] ?? small.normalize('NFD')[0]!;
  return plain === small ? [] : [...inBothCases(plain), ...(READINGS[plain]?.split(' ') ?? [])];
}
