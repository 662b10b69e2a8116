import { HIT_END, HIT_START } from '@shared/search';
import { beforeEach, expect, it } from 'vitest';
import type { Db } from './database';
import { GuideRepo } from './guides';
import { SearchIndex } from './search';
import { StepRepo } from './steps';
import { testLibrary } from './testLibrary';

let db: Db;
let guides: GuideRepo;
let steps: StepRepo;
let index: SearchIndex;
let guideId: string;

beforeEach(() => {
  db = testLibrary().db;
  guides = new GuideRepo(db);
  steps = new StepRepo(db);
  index = new SearchIndex(db);
  guideId = guides.create({ title: 'Month end' }).id;
});

const found = (input: string) =>
  index
    .search(input)
    .steps.map((hit) => hit.title)
    .sort();

const marked = (snippet: string) => snippet.replaceAll(HIT_START, '[').replaceAll(HIT_END, ']');

it('finds steps by the beginnings of their words, wherever these stand', () => {
  steps.create(guideId, { title: 'Save changes' });
  steps.create(guideId, { title: 'Save & close' });
  steps.create(guideId, { title: 'Continue', description: '<p>Then <b>resume</b> the work</p>' });
  const textBlocks = [{ title: 'Mind', description: '<p>the gap</p>' }] as never;
  steps.create(guideId, { title: 'Callout', settings: { textBlocks } });
  const picture = steps.create(guideId, { title: 'Picture', imagePath: 'a.png' });
  steps.applyScan(picture.id, 'Total of Invoice 88', []);

  expect(found('sav')).toEqual(['Save & close', 'Save changes']);
  expect(found('changes SAVE')).toEqual(['Save changes']);
  expect(found('save xyz')).toEqual([]);
  expect(found('save & close')).toEqual(['Save & close']);
  expect(found('résumé')).toEqual(['Continue']);
  expect(found('mind gap')).toEqual(['Callout']);
  expect(index.search('invoice').steps).toEqual([
    {
      stepId: picture.id,
      guideId,
      guideTitle: 'Month end',
      title: 'Picture',
      picture: expect.objectContaining({ imagePath: 'a.png', annotations: [] }),
      snippet: `Total of ${HIT_START}Invoice${HIT_END} 88`,
      inScreenshot: true,
    },
  ]);
});

it.each([
  'localhost:8080',
  'Meet at 12:30',
  'Call fn(x)',
  'Install Windows™',
  'ＰＤＦ',
  '“Save” [draft] {a} 50 % *new* ^2',
  'C:\\Temp\\a_b.txt',
  'Größe ½ · naïve',
  '٣ خطوات: «حفظ»',
  'ﬁle №5',
])('finds "%s" as it stands', (title) => {
  steps.create(guideId, { title });
  steps.create(guideId, { title: 'Other', description: `<p>${title}</p>` });
  expect(found(title)).toEqual([title, 'Other'].sort());
});

it('takes any input without an error', () => {
  steps.create(guideId, { title: 'Save AND close' });
  const cases = [
    '"()*',
    '',
    ' \n',
    'save AND',
    'NEAR(save close)',
    'title:save',
    '-save',
    "sa'v",
    'sav\0',
    '\ud800',
  ];
  expect(cases.map((input) => found(input).length)).toEqual([0, 0, 0, 1, 0, 0, 1, 0, 1, 0]);
  expect(index.search('"()*')).toEqual({ query: '"()*', guides: [], steps: [] });
  expect(found(`${'save '.repeat(12)}missing`)).toHaveLength(1);
});

it('finds what is sound, whatever else a record holds', () => {
  const bytes = Buffer.from('Payroll');
  steps.create(guideId, { title: 'Payroll' });
  steps.create(guideId, { title: 'Other', description: '<p>payroll</p>' });
  db.prepare('UPDATE guides SET title = ?, tags = ?').run(bytes, '[{"toString":1},"payroll"]');
  db.prepare("UPDATE steps SET title = ?, image_path = ?, settings = '[' WHERE title = 'Other'").run(
    bytes,
    bytes,
  );
  const {
    guides: [guide],
    steps: hits,
  } = index.search('payroll');
  expect(marked(guide!.snippet)).toBe('[payroll]');
  expect(hits).toHaveLength(2);
  for (const hit of hits) expect([typeof hit.title, typeof hit.guideTitle]).toEqual(['string', 'string']);
});

it('prefers what the person wrote to the text of the screenshot', () => {
  const both = steps.create(guideId, { title: 'Step', description: '<p>Press print</p>' });
  steps.applyScan(both.id, 'Print preview', []);
  const [hit] = index.search('print').steps;
  expect([marked(hit!.snippet), hit!.inScreenshot]).toEqual(['Press [print]', false]);
  expect(index.search('step').steps[0]).toMatchObject({ snippet: '', inScreenshot: false });
});

it('finds guides by title, introduction and tags, the title first', () => {
  const tagged = guides.create({ title: 'Other' }).id;
  guides.setTags([tagged], { add: ['month', 'tax'] });
  expect(index.search('month').guides.map((hit) => hit.guideId)).toEqual([guideId, tagged]);
  guides.update(tagged, { description: '<p>Due in <i>spring</i></p>' });
  expect(index.search('spring').guides.map((hit) => marked(hit.snippet))).toEqual([
    'Due in [spring]\nmonth tax',
  ]);
  guides.delete([tagged]);
  expect(index.search('spring').guides).toEqual([]);
});

it('follows every change without being told', () => {
  const step = steps.create(guideId, { title: 'Draft' });
  expect(found('draft')).toEqual(['Draft']);
  steps.update(step.id, { title: 'Final' });
  expect([found('draft'), found('final')]).toEqual([[], ['Final']]);
  steps.trash([step.id]);
  expect(found('final')).toEqual([]);
  steps.restore([step.id]);
  expect(found('final')).toEqual(['Final']);

  // A library indexed before row numbers were kept.
  db.prepare('UPDATE search_meta SET row = NULL').run();
  steps.update(step.id, { title: 'Last' });
  guides.delete([guides.create().id]);
  expect([found('final'), found('last')]).toEqual([[], ['Last']]);
  guides.delete([guideId]);
  expect(found('last')).toEqual([]);
  expect(db.prepare('SELECT count(*) FROM search_steps').pluck().get()).toBe(0);
});

it('finds words inside texts without blanks', () => {
  steps.create(guideId, { title: '新規取引先の登録', description: '<p>メニューから「取引先」を選ぶ</p>' });
  steps.create(guideId, { title: 'Excelで集計' });
  for (const word of ['登録', '取引先 登録', '登', 'メニュー'])
    expect(found(word), word).toEqual(['新規取引先の登録']);
  for (const word of ['excel', '集計', 'Excelで']) expect(found(word), word).toEqual(['Excelで集計']);
  expect(found('録登')).toEqual([]);
  expect(marked(index.search('取引先').steps[0]!.snippet)).toContain('「[取引先]」を');
});

it('takes no sign of another script for an operator', () => {
  steps.create(guideId, { title: 'Say ＂hello＂' });
  expect(found('＂hello＂')).toEqual(['Say ＂hello＂']);
  expect(found('＂')).toEqual([]);
});
