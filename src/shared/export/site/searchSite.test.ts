import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { type SiteSearchEntry, searchIndexScript } from './searchIndex';
import { searchSite } from './searchSite';

const entry = (t: string, more: Partial<SiteSearchEntry> = {}): SiteSearchEntry => ({
  t,
  u: '',
  c: '',
  s: [],
  x: '',
  ...more,
});
const index = [
  entry('Résumé', { x: 'attach a pdf </script>' }),
  entry('Export to PDF', { s: [['Choose PDF', 'step-1']] }),
  entry('Billing', {
    c: 'Admin › Exports',
    s: [
      ['Open the re-port', 'step-1'],
      ['Save as PDF', 'step-2'],
      ['Mail the PDF', 'step-3'],
    ],
    x: 'resume',
  }),
  entry('Приём по телефону'),
  entry('新员工登录系统'),
  entry('导出PDF文件'),
  entry('操作がいど'),
];

test.each([
  ['resume', ['Résumé 10', 'Billing 1']],
  ['RÉSUMÉ', ['Résumé 10', 'Billing 1']],
  ['pdf exp', ['Export to PDF 24', 'Billing 7 step-2']],
  ['port', ['Billing 4 step-1']],
  ['admin mail open', ['Billing 11 step-3']],
  ['?! привет', []],
  ['ПРИ тел', ['Приём по телефону 20']],
  ['иём', []],
  ['系统 登录', ['新员工登录系统 20']],
  ['pdf导出', ['导出PDF文件 20']],
  ['がいど', ['操作がいど 10']],
])('the query “%s”', (query, hits) => {
  expect(
    searchSite(index, query).map(({ entry, score, step }) => `${entry.t} ${score} ${step?.[1] ?? ''}`.trim()),
  ).toEqual(hits);
});

test('equal hits come in title order, twelve at most', () => {
  const many = [...'mlkjihgfedcba'].map((title) => entry(title, { x: 'word' }));
  expect(
    searchSite(many, 'word')
      .map((hit) => hit.entry.t)
      .join(''),
  ).toBe('abcdefghijkl');
});

test('the index script cannot be closed by its texts', () => {
  const script = searchIndexScript(index);
  expect(script).not.toContain('<');
  expect(runInNewContext(script, { window: {} })).toEqual(index);
});
