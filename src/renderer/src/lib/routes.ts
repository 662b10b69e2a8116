/** The addresses of the main window's pages, as the part behind "#". */
export const routes = {
  library: '/',
  guide: (id: string, query: { step?: string; capture?: '1'; write?: '1'; new?: '1' } = {}) =>
    withQuery(`/guide/${encodeURIComponent(id)}`, query),
  settings: (tab?: string) => withQuery('/settings', { tab }),
  search: (q?: string) => withQuery('/search', { q }),
};

function withQuery(path: string, query: Record<string, string | undefined>): string {
  const parts = Object.entries(query).flatMap(([key, value]) =>
    value === undefined ? [] : [`${key}=${encodeURIComponent(value)}`],
  );
  return parts.length ? `${path}?${parts.join('&')}` : path;
}

/** Shows a page. Works from anywhere, so that commands and listeners need not follow the route. */
export function goTo(route: string): void {
  window.location.hash = route;
}
