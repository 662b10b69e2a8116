export const isLocal = (url: URL) => url.hostname === 'localhost' || url.hostname === '127.0.0.1';

/** Credentials travel with every request, so plain HTTP is for this computer only. */
export const isSecure = (url: URL) => url.protocol === 'https:' || (url.protocol === 'http:' && isLocal(url));

/** A typed site address as origin and path, or null when it cannot be used. */
export function siteUrl(value: string): string | null {
  const typed = value.trim();
  const address = /^https?:\/\//i.test(typed) ? typed : `https://${typed}`;
  if (!URL.canParse(address)) return null;
  const url = new URL(address);
  return isSecure(url) ? url.origin + url.pathname.replace(/\/+$/, '') : null;
}

/** The hyphenated page id in a Notion link or id, or null. */
export function notionId(value: string): string | null {
  const match = /([\da-f]{8})([\da-f]{4})([\da-f]{4})([\da-f]{4})([\da-f]{12})(?:[?#]|$)/i.exec(
    value.replaceAll('-', '').trim(),
  );
  return match ? match.slice(1).join('-').toLowerCase() : null;
}
