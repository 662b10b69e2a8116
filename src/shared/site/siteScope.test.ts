import { expect, it } from 'vitest';
import { normalizeSavedScopes, withSavedScope } from './siteScope';

it('cleans saved scopes that were edited by hand', () => {
  const ids = Array.from({ length: 2001 }, (_, index) => (index === 0 ? 7 : `id${index}`));
  const scopes = normalizeSavedScopes([
    null,
    { site: 'help', kind: 'library', folderId: 'f', ids: ['a'] },
    { site: 'help', kind: 'folder', folderId: 'g' },
    { site: 'Upper', kind: 'library' },
    { site: 'ab', kind: 'library' },
    { site: 'other', kind: 'everything' },
    { site: 'docs', kind: 'folder', folderId: 'x'.repeat(200), ids: ['a'] },
    { site: 'team', kind: 'guides', folderId: 'f', ids },
  ]);
  expect(scopes).toEqual([
    { site: 'help', kind: 'library', folderId: '', ids: [] },
    { site: 'docs', kind: 'folder', folderId: 'x'.repeat(100), ids: [] },
    { site: 'team', kind: 'guides', folderId: '', ids: ids.slice(1) },
  ]);
  const many = Array.from({ length: 30 }, (_, index) => ({ site: `site-${index}`, kind: 'library' }));
  expect(normalizeSavedScopes(many).map(({ site }) => site)).toEqual(
    many.slice(0, 25).map(({ site }) => site),
  );
  expect(normalizeSavedScopes({ site: 'help' })).toEqual([]);
});

it('keeps the scopes of the 25 help centers published to last', () => {
  const full = normalizeSavedScopes(
    Array.from({ length: 25 }, (_, index) => ({ site: `site-${index}`, kind: 'library' })),
  );
  const again = { site: 'site-0', kind: 'folder' as const, folderId: 'f', ids: [] };
  for (const next of [again, { ...again, site: 'new' }])
    expect(withSavedScope(full, next)).toEqual([...full.slice(1), next]);
});
