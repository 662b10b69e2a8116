import { expect, test } from 'vitest';
import { defaultSiteOptions } from '../../site/siteScope';
import { testDocument } from '../testGuide';
import { guideFiles, sharedFiles } from './files';
import { siteManifest } from './look';
import { renderHome } from './overviewPages';
import { allCategories, planSite, readingOrder } from './plan';

/** Each guide as "Folder/Folder/Title". */
const planOf = (...paths: string[]) =>
  planSite(
    paths.map((path, id) => {
      const parts = path.split('/');
      const title = parts.pop()!;
      const createdAt = `2026-01-0${9 - id}`;
      return {
        id: `${id}`.repeat(9),
        title,
        storedTitle: title,
        folderPath: parts,
        createdAt,
        updated: 'today',
      };
    }),
  );
const all = (html: unknown, pattern: RegExp) => [...String(html).matchAll(pattern)].map((match) => match[1]);

test('addresses are unique and safe, and reading goes depth first through the categories', () => {
  const plan = planOf(
    'Reset password',
    'Admin/Billing/Reset password',
    'Admin Billing/Con',
    'Admin/密码',
    'Admin/Add',
  );
  expect(readingOrder(plan.categories, plan.rootGuides).map(({ slug }) => slug)).toEqual([
    'add',
    'page-33333333',
    'reset-password',
    'con-1',
    'reset-password-00000000',
  ]);
  expect(allCategories(plan.categories).map(({ slug }) => slug)).toEqual([
    'admin',
    'admin-billing-de49e357',
    'admin-billing',
  ]);
});

test.each([
  ['#1f66dd', /--on-accent: #ffffff; --link-light: #1f66dd; --link-dark: #(?!1f66dd)/],
  ['#000000', /--on-accent: #ffffff; --link-light: #000000; --link-dark: #(?!000000)/],
  ['#ffdd00', /--on-accent: #0f172a; --link-light: #(?!ffdd00)\w+; --link-dark: #ffdd00;/],
])('%s is readable in both themes', (accent, properties) => {
  const options = { ...defaultSiteOptions, accent };
  expect(renderHome({ plan: planOf('a'), options, root: '' }, new Map())).toMatch(properties);
});

test.each([
  [[...'abcdefg'], ['Guides']],
  [
    ['A/a', ...'bcdef'],
    ['Topics', 'More guides'],
  ],
  [[...'abcdefg'].map((title) => `A/${title}`), ['Topics', 'Recently updated']],
])('the home page of %j', (paths, sections) => {
  const home = renderHome({ plan: planOf(...paths), options: defaultSiteOptions, root: '' }, new Map());
  expect(all(home, /section-title">(.*?)</g)).toEqual(sections);
});

test('a guide page opens its own branch of the tree and anchors steps by number and by id', () => {
  const plan = planOf('A/B/Guide', 'C/Other');
  const doc = testDocument([
    {
      id: 'x',
      title: 'First',
      imagePath: '01.png',
      settings: { branches: [{ id: 'b', label: 'Stuck', target: 'note' }] },
    },
    { id: 'y', parentId: 'x' },
    { id: 'note', settings: { contentBlock: true } },
  ]);
  const files = [
    { path: 'guide.json', data: '' },
    { path: 'images/01.png', data: '' },
  ];
  const site = { plan, options: defaultSiteOptions };
  const batch = guideFiles(site, plan.guides[0]!, { doc, files }, { prev: null, next: null });
  expect(batch.map(({ path }) => path)).toEqual([
    'images/guide/01.png',
    'guides/guide.html',
    'demos/guide.html',
  ]);
  const page = batch[1]!.data;
  expect(all(page, /<details open><summary aria-label="Show or hide (.)"/g)).toEqual(['A', 'B']);
  expect(all(page, / id="step-(.*?)"/g)).toEqual(['1', 'x', '1.1', 'y', 'note']);
  expect(all(page, /href="#step-(.*?)"/g)).toEqual(['note', '1', '1.1']);
  expect(all(page, /<img src="(.*?)"/g)).toEqual(['../images/guide/01.png']);
});

test('no text or option becomes markup', () => {
  const bad = '"><script>alert(1)<!--';
  const plan = planOf(`${bad}/${bad}/${bad}`, bad);
  const options = {
    ...defaultSiteOptions,
    name: bad,
    tagline: bad,
    footer: bad,
    logo: bad,
    favicon: `data:image/png;base64,${bad}`,
    accent: bad,
    font: `</style>${bad}`,
  };
  const doc = { ...testDocument([{ id: 'x', title: bad, imagePath: 'a.png' }]), title: bad };
  const files = [
    ...guideFiles(
      { plan, options },
      plan.guides[0]!,
      { doc, files: [] },
      { prev: plan.guides[1]!, next: null },
    ),
    ...sharedFiles({ plan, options }, [], new Map()),
  ];
  for (const { path, data } of files.filter(({ path }) => path.endsWith('.html')))
    expect(data, path).not.toContain('<script>alert');
});

test('the look file holds only what differs from the default and is safe to show', () => {
  const svg = 'data:image/svg+xml;base64,AAAA';
  const look = (options: object) => JSON.parse(siteManifest({ ...defaultSiteOptions, ...options }));
  expect(look({ name: 'n'.repeat(100), accent: '#1F66DD', logo: svg, favicon: svg })).toEqual({
    v: 1,
    name: 'n'.repeat(80),
    logo: svg,
  });
  expect(look({ accent: '#AA0000' }).accent).toBe('#AA0000');
  expect(look({ accent: 'red' }).accent).toBeUndefined();
});
