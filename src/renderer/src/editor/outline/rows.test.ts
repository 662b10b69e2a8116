import { flatten } from '@shared/steptree';
import { treeOf } from '@shared/testTree';
import { expect, test } from 'vitest';
import { visibleRows } from './rows';

test.each([
  ['', 'ABCDEF'],
  ['B', 'ABF'],
  ['C', 'ABCEF'],
  ['AF', 'ABCDEF'],
  ['CB', 'ABF'],
])('with %j collapsed the rows are %s', (collapsed, shown) => {
  const rows = visibleRows(flatten(treeOf('A B(C(D) E) F')), new Set(collapsed));
  expect(rows.map((row) => row.id).join('')).toBe(shown);
});
