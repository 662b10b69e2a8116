export const IMG_TAG = /<img\b[^>]*>/gi;

/** An address without its query, where signed links carry their signature. */
export function safeUrl(text: string): string {
  if (/^data:/i.test(text)) return `data:… (${text.length} characters)`;
  if (/^https?:/i.test(text) && URL.canParse(text)) {
    const { origin, pathname, search } = new URL(text);
    return origin + pathname + (search && '?…');
  }
  const bare = text.replace(/\?.+/s, '?…');
  return bare.length > 100 ? `${bare.slice(0, 100)}…` : bare;
}

/** Every attribute may hold an address, and so may any text. */
export function safeHtml(html: string): string {
  const attribute = /(\s[\w:-]+\s*=\s*)(["'])(.*?)\2/gs;
  const safe = html.replace(attribute, (_all, name, quote, value) => name + quote + safeUrl(value) + quote);
  return withoutQueries(safe).replace(/\s+/g, ' ');
}

/** For addresses that stand anywhere, whole or relative. */
export const withoutQueries = (text: string) => text.replace(/(?<=\S)\?(?!…)[^\s"<>”]+/g, '?…');
