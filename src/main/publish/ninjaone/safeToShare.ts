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

function safeAttributes(html: string, names: string): string {
  const attribute = new RegExp(`(\\s(?:${names})\\s*=\\s*)(["'])(.*?)\\2`, 'gis');
  return html.replace(attribute, (_all, name, quote, value) => name + quote + safeUrl(value) + quote);
}

export const safeTag = (tag: string) => safeAttributes(tag, 'src|srcset|data-[\\w-]+');

export const safeHtml = (html: string) =>
  safeAttributes(html.replace(IMG_TAG, safeTag), 'href').replace(/\s+/g, ' ');
