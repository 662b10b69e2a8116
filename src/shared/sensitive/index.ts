export type SensitiveKind = 'email' | 'phone' | 'card' | 'ssn' | 'secret' | 'ip';

/** What automatic blurring looks for, in the order the settings list it. */
export const SENSITIVE_KINDS: readonly { kind: SensitiveKind; label: string; example: string }[] = [
  { kind: 'email', label: 'Email addresses', example: 'sam@example.com' },
  { kind: 'phone', label: 'Phone numbers', example: '(555) 123-4567' },
  { kind: 'card', label: 'Payment card numbers', example: '4111 1111 1111 1111' },
  { kind: 'ssn', label: 'US Social Security numbers', example: '123-45-6789' },
  { kind: 'secret', label: 'API keys and tokens', example: 'sk-a1b2c3…' },
  { kind: 'ip', label: 'IP addresses', example: '192.168.1.20' },
];

/** Which kind keeps characters that two findings claim, highest first. */
const PRIORITY: readonly SensitiveKind[] = ['card', 'ssn', 'secret', 'email', 'ip', 'phone'];

/** Positions count UTF-16 code units; `end` is exclusive. */
interface SensitiveMatch {
  kind: SensitiveKind;
  start: number;
  end: number;
  text: string;
}

type Span = [start: number, end: number];

interface Detector {
  kind: SensitiveKind;
  find: (text: string) => Span[];
  valid?: (match: string) => boolean;
}

function byPattern(pattern: RegExp): (text: string) => Span[] {
  return (text) => Array.from(text.matchAll(pattern), (m) => [m.index, m.index + m[0].length]);
}

const LOCAL_PART = /[\p{Script=Latin}\p{M}0-9._%+-]/u;
const DOMAIN = /(?:[A-Za-z0-9-]+\.)+[A-Za-z]{2,}/y;

/** Starts from each at sign: one pattern for the whole address takes quadratic time on long words. */
function findEmails(text: string): Span[] {
  const found: Span[] = [];
  let free = 0;
  for (let at = text.indexOf('@'); at >= 0; at = text.indexOf('@', at + 1)) {
    let start = at;
    while (start > free && LOCAL_PART.test(text[start - 1]!)) start--;
    DOMAIN.lastIndex = at + 1;
    if (start === at || !DOMAIN.test(text)) continue;
    free = DOMAIN.lastIndex;
    found.push([start, free]);
  }
  return found;
}

const MIN_CARD_DIGITS = 13;
const MAX_CARD_DIGITS = 19;

function luhnValid(digits: string): boolean {
  let sum = 0;
  for (let i = 0; i < digits.length; i++) {
    const digit = Number(digits[digits.length - 1 - i]);
    const doubled = i % 2 === 1 ? digit * 2 : digit;
    sum += doubled > 9 ? doubled - 9 : doubled;
  }
  return digits.length >= MIN_CARD_DIGITS && sum % 10 === 0;
}

/** Works on whole digit groups, so that several numbers read as one line are still told apart. */
function findCards(text: string): Span[] {
  const found: Span[] = [];
  for (const run of text.matchAll(/(?<!\w)\d+(?:[ -]\d+)*(?!\w)/g)) {
    const groups = Array.from(run[0].matchAll(/\d+/g), (g) => ({ at: run.index + g.index, digits: g[0] }));
    for (let first = 0; first < groups.length; first++) {
      let digits = '';
      let last = -1;
      for (let i = first; i < groups.length; i++) {
        const group = groups[i]!.digits;
        if (digits.length + group.length > MAX_CARD_DIGITS) break;
        digits += group;
        if (luhnValid(digits)) last = i;
      }
      if (last < 0) continue;
      found.push([groups[first]!.at, groups[last]!.at + groups[last]!.digits.length]);
      first = last;
    }
  }
  return found;
}

/** Tells addresses from times of day and hardware addresses. */
function validIpv6(candidate: string): boolean {
  const text = candidate.replaceAll(' ', '');
  if (text.length < 3 || !/\d/.test(text)) return false;
  const isGroup = (group: string) => /^[0-9a-f]{1,4}$/i.test(group);
  if (!text.includes('::')) {
    const groups = text.split(':');
    return groups.length === 8 && groups.every(isGroup);
  }
  const parts = text.split('::');
  const groups = parts.filter((part) => part !== '').flatMap((part) => part.split(':'));
  return parts.length === 2 && groups.length <= 7 && groups.every(isGroup);
}

/** Shannon entropy in bits per character. */
function entropy(text: string): number {
  const counts = new Map<string, number>();
  for (const char of text) counts.set(char, (counts.get(char) ?? 0) + 1);
  let bits = 0;
  for (const count of counts.values()) bits -= (count / text.length) * Math.log2(count / text.length);
  return bits;
}

const OCTET = '(?:25[0-5]|2[0-4]\\d|1\\d\\d|\\d{1,2})';

const KNOWN_KEYS = new RegExp(
  `\\b(?:${[
    'sk-[\\w-]{16,}',
    '[spr]k_(?:live|test)_[A-Za-z0-9]{16,}',
    'gh[pousr]_[A-Za-z0-9]{20,}',
    'github_pat_\\w{20,}',
    'xox[abprs]-[A-Za-z0-9-]{10,}',
    'AKIA[A-Z0-9]{16}',
    'AIza[\\w-]{30,}',
  ].join('|')})`,
  'g',
);

/** The later sections are optional here and required by the check: a long word is then read only once. */
const WEB_TOKEN = /\beyJ[\w-]{8,}(?:\.[\w-]{8,}\.[\w-]{8,})?/g;

const PATTERNS: readonly Detector[] = [
  { kind: 'email', find: findEmails },
  { kind: 'card', find: findCards },
  { kind: 'ssn', find: byPattern(/\b\d{3}-\d{2}-\d{4}\b/g) },
  { kind: 'ip', find: byPattern(new RegExp(`\\b(?:${OCTET}\\.){3}${OCTET}\\b`, 'g')) },
  {
    kind: 'ip',
    find: byPattern(/(?<![\w:])(?:[0-9a-f]{0,4} ?:){2,7}[0-9a-f]{0,4}(?![\w:])/gi),
    valid: validIpv6,
  },
  {
    kind: 'phone',
    find: byPattern(
      /(?:\+\d{1,3}[ .-]?)?(?:\(\d{2,4}\)[ .-]?|\b\d{3}[ .-])\d{3}[ .-]\d{4}\b|\+\d{1,3}(?:[ .-]?\d{2,4}){2,4}\b/g,
    ),
    valid: (match) => match.replace(/\D/g, '').length >= 9,
  },
  { kind: 'secret', find: byPattern(KNOWN_KEYS) },
  { kind: 'secret', find: byPattern(WEB_TOKEN), valid: (match) => match.includes('.') },
  {
    kind: 'secret',
    find: byPattern(/\b[\w+/-]{32,}={0,2}/g),
    valid: (match) => /[A-Za-z]/.test(match) && /\d/.test(match) && entropy(match) >= 3.8,
  },
];

export function detectSensitive(text: string, kinds: Iterable<string>): SensitiveMatch[] {
  const wanted = new Set(kinds);
  const found: SensitiveMatch[] = [];
  for (const { kind, find, valid } of PATTERNS) {
    if (!wanted.has(kind)) continue;
    for (const [start, end] of find(text)) {
      const match = text.slice(start, end);
      if (!valid || valid(match)) found.push({ kind, start, end, text: match });
    }
  }
  found.sort(
    (a, b) => PRIORITY.indexOf(a.kind) - PRIORITY.indexOf(b.kind) || b.end - b.start - (a.end - a.start),
  );
  const taken = new Uint8Array(found.length > 0 ? text.length : 0);
  return found
    .filter(({ start, end }) => {
      if (taken.subarray(start, end).includes(1)) return false;
      taken.fill(1, start, end);
      return true;
    })
    .sort((a, b) => a.start - b.start);
}

const BULLET = '•';

function maskOf({ kind, text }: SensitiveMatch): string {
  if (kind === 'card') return `${BULLET.repeat(4)} ${text.replace(/\D/g, '').slice(-4)}`;
  return BULLET.repeat(Math.min(12, Math.max(6, text.length)));
}

export function maskSensitive(text: string, kinds: Iterable<string>): { text: string; masked: boolean } {
  const matches = detectSensitive(text, kinds);
  let masked = '';
  let done = 0;
  for (const match of matches) {
    masked += text.slice(done, match.start) + maskOf(match);
    done = match.end;
  }
  return { text: masked + text.slice(done), masked: matches.length > 0 };
}

const DASHES = /[\u2010-\u2015\u2212\ufe58\ufe63\uff0d~]/g;

const DIGIT_LOOKALIKES: Record<string, string> = {
  O: '0',
  o: '0',
  Q: '0',
  D: '0',
  '@': '0',
  l: '1',
  I: '1',
  '|': '1',
  S: '5',
  B: '8',
};

const countDigits = (text: string) => text.replace(/\D/g, '').length;

/**
 * Repairs what text recognition gets wrong in numbers. Every character stays in its place, so positions
 * in the repaired text hold for the original.
 */
export function normalizeOcr(text: string): string {
  return text
    .replace(DASHES, '-')
    .replace(/[\dOQDISBol@|](?:[\dOQDISBol@|.-]*[\dOQDISBol@|])?/g, (run, start: number) => {
      const digits = countDigits(run);
      const lookalikes = run.replace(/[\d.-]/g, '').length;
      if (digits < 3 || digits < lookalikes) return run;
      return run.replace(/[^\d.-]/g, (char, at: number) => {
        DOMAIN.lastIndex = start + at + 1;
        return char === '@' && DOMAIN.test(text) ? char : DIGIT_LOOKALIKES[char]!;
      });
    })
    .replace(/(?<!\w)[\dIl|](?: ?[\dIl|]){12,22}(?!\w)/g, (run) =>
      countDigits(run) < 2 ? run : run.replace(/[Il|]/g, '1'),
    );
}
