import { type HtmlToken, VOID } from './tokens';

/** The elements of the description format. */
export const ALLOWED: ReadonlySet<string> = new Set(
  'p br strong b em i u s a ul ol li code pre h1 h2 h3 h4 blockquote hr span mark'.split(' '),
);

/** Elements that go with everything inside them. */
export const DROP: ReadonlySet<string> = new Set(
  'script style iframe object embed template noscript svg math'.split(' '),
);

/** Without the dropped elements, and with an end for each element that has none. */
export function wholeElements(tokens: HtmlToken[]): HtmlToken[] {
  const kept = withoutDropped(tokens);
  const open: string[] = [];
  for (const token of kept) {
    if (token.kind === 'open' && !VOID.has(token.tag)) open.push(token.tag);
    const at = token.kind === 'close' ? open.lastIndexOf(token.tag) : -1;
    if (at >= 0) open.splice(at, 1);
  }
  // A browser ends paragraphs by itself, and takes a second end for an empty one.
  const ends = open.filter((tag) => tag !== 'p').reverse();
  return [...kept, ...ends.map((tag) => ({ kind: 'close', tag }) as const)];
}

function withoutDropped(tokens: HtmlToken[]): HtmlToken[] {
  let depth = 0;
  return tokens.filter((token) => {
    if (token.kind === 'text' || !DROP.has(token.tag)) return depth === 0;
    if (token.kind === 'close') depth = Math.max(0, depth - 1);
    else if (!token.selfClosing) depth += 1;
    return false;
  });
}

/** Turns an address such as `step:<id>` into one that works where the text is shown, or into nothing. */
export type LinkResolver = (href: string) => string | null | undefined;

export function safeHref(href: string): boolean {
  return /^(?:https?:|mailto:|#)/i.test(href.trim());
}

/** The address that a link element leads to, or null when it must not lead anywhere. */
export function linkTarget(attrs: Record<string, string>, resolve?: LinkResolver): string | null {
  const href = attrs.href ?? '';
  const resolved = resolve ? resolve(href) : href;
  return resolved && safeHref(resolved) ? resolved.trim() : null;
}
