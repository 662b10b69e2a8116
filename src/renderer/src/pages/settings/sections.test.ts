import { expect, test, vi } from 'vitest';

vi.hoisted(() => vi.stubGlobal('api', { on: () => {} }));

import { findSections, SECTIONS, sectionFor } from './sections';

const found = (query: string) => findSections(query).map(({ label }) => label);

test('a search keeps the sections that hold every word, in their label or keywords', () => {
  expect(found('dark')).toEqual(['General']);
  expect(found(' App ')).toEqual(['General', 'Privacy']);
  expect(found('screenshot PROBLEM')).toEqual(['Submit error report']);
  expect(found('account')).toEqual([]);
  expect(found(' ')).toHaveLength(SECTIONS.length);
});

test.each([
  ['privacy', 'Privacy'],
  ['capturing', 'Capturing'],
  ['', 'General'],
  ['constructor', 'General'],
])('the tab %j opens %s', (tab, label) => {
  expect(sectionFor(tab).label).toBe(label);
});
