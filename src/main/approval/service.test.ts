import { noApproval } from '@shared/approval';
import { emptySop } from '@shared/export/sop';
import type { Guide } from '@shared/records';
import { expect, test } from 'vitest';
import { GuideRepo } from '../db/guides';
import { StepRepo } from '../db/steps';
import { SharedSteps } from '../library/sharedSteps';
import { sha256 } from './fingerprint';
import { type TestApproval, testApproval } from './testApproval';

test('approving fills in the document, names a version and records the history', async () => {
  const { api, id, approve, state } = await testApproval();
  await api.approval.request(id, { reviewer: ' Bo ', note: ' Please ' });
  await api.settings.update({ general: { userName: 'Bo' } });
  const { approval, sop } = (await approve(' 1.0 ')).settings;

  expect(await state()).toBe('approved');
  expect(approval.history).toMatchObject([
    { action: 'requested', by: 'Ann', note: 'Please' },
    { action: 'approved', by: 'Bo', revision: '1.0' },
  ]);
  expect(sop.revisions).toEqual([
    { revision: '1.0', date: '2026-03-02', author: 'Ann', change: 'Initial release' },
  ]);
  expect(sop.signoff.map(({ name }) => name)).toEqual(['Ann', 'Bo']);
  expect(await api.versions.list(id)).toMatchObject([
    { id: approval.approvedVersionId, label: 'Approved: revision 1.0' },
  ]);
});

test('the approved content is approved again once a refused or withdrawn change is taken back', async () => {
  const { api, id, second, approve, state } = await testApproval();
  await approve();
  const retitle = (title: string) => api.steps.update(second, { title });
  for (const [refuse, refused] of [
    [() => api.approval.requestChanges(id, 'No'), 'changes-requested'],
    [() => api.approval.withdraw(id), 'withdrawn'],
  ] as const) {
    await retitle('Copy');
    await api.approval.request(id, { reviewer: 'Bo', note: '' });
    await refuse();
    expect(await state()).toBe(refused);
    await retitle('Print');
    expect(await state()).toBe('approved');
  }
  await api.approval.request(id, { reviewer: 'Bo', note: '' });
  expect(await state()).toBe('review');
});

test.for<[string, (t: TestApproval) => unknown]>([
  ['a removed blur', (t) => t.api.steps.clearBlurs([t.first])],
  ['a text', (t) => t.api.steps.update(t.second, { title: 'Written by somebody else' })],
  ['the order', (t) => t.api.steps.move([t.second], { kind: 'before', id: t.first })],
  ['a global placeholder', (t) => t.api.settings.update({ placeholders: [{ key: 'a', value: 'b' }] })],
])('the form waits for scans, and %s that changes under it asks for a second look', async ([, change]) => {
  const t = await testApproval();
  const { api, scan, screen, id, first, approve, state } = t;
  Object.assign(screen, { text: 'bo@example.com', turns: 20 });
  scan.enqueue(first, true);
  const seen = await api.approval.seen(id);
  const blurs = (await api.steps.list(id)).flatMap(({ annotations }) => annotations);
  expect(blurs).toContainEqual(expect.objectContaining({ reason: 'email' }));
  await change(t);
  await expect(approve('1.0', seen)).rejects.toThrow('Look it over');
  expect(await state()).toBe('none');
  await approve('1.0', await api.approval.seen(id));
  expect(await state()).toBe('approved');
});

test('a typed revision text that the approval leaves as it is stays in copies', async () => {
  const { api, id, guide } = await testApproval();
  const typed = { revision: '2', date: '1 July', author: 'Rut', change: 'Other filter,\nticket 4711' };
  const { sop } = (await guide()).settings;
  await api.guides.update(id, { settings: { sop: { ...sop, revision: '2', revisions: [typed] } } });
  const shown = 'Other filter, ticket 4711';
  await api.approval.approve(id, { revision: '2', change: shown, date: '2026-03-02', requestDate: '' });
  const signed = { ...typed, date: '2026-03-02', author: 'Ann' };
  expect((await guide()).settings.sop.revisions).toEqual([signed]);
  const copy = await api.guides.duplicate(id);
  expect(copy.settings.sop.revisions).toEqual([{ ...typed, date: '', author: '' }]);
});

test('several approvers sign one by one, and again once the content has changed', async () => {
  const { api, id, second, approve, guide } = await testApproval();
  const roles = ['Prepared by', 'Approved by (ward)', 'Approved by (pharmacy)'];
  const signoff = roles.map((role, place) => ({ role, name: ['Rut', 'Prof. Adler', ''][place]!, date: '' }));
  await api.guides.update(id, { settings: { sop: { ...(await guide()).settings.sop, signoff } } });
  const signed = async (by: string) => {
    await api.settings.update({ general: { userName: by } });
    return (await approve()).settings.sop.signoff.map(({ name, date }) => name + (date && ' signed'));
  };
  expect(await signed('Ann')).toEqual(['Rut', 'Prof. Adler', 'Ann signed']);
  expect(await signed('Prof. Adler')).toEqual(['Rut', 'Prof. Adler signed', 'Ann signed']);
  await api.steps.update(second, { title: 'Take half the dose' });
  expect(await signed('Ann')).toEqual(['Rut', 'Prof. Adler', 'Ann signed']);
  // As a decision in an e-mailed review is named.
  const adler = 'Prof. Adler (adler@example.com)';
  expect(await signed(adler)).toEqual(['Rut', `${adler} signed`, 'Ann signed']);
});

test.for(['has', 'lacks'])(
  'another computer that %s its reusable steps knows whether earlier signatures hold',
  async (computer) => {
    const { api, db, id, second, approve, guide } = await testApproval();
    await api.shared.create(id, [second], 'Printing');
    const signoff = ['Ann', 'Bo'].map((name) => ({ role: 'Approved by', name, date: '' }));
    await api.guides.update(id, { settings: { sop: { ...(await guide()).settings.sop, signoff } } });
    const signed = async (by: string) => {
      await api.settings.update({ general: { userName: by } });
      const { settings } = await approve();
      // Sync brings no more of an approval than its history.
      const approval = { ...noApproval, status: 'draft', history: settings.approval.history } as const;
      new GuideRepo(db).update(id, { settings: { approval } });
      return settings.sop.signoff.filter(({ date }) => date).map(({ name }) => name);
    };
    expect(await signed('Ann')).toEqual(['Ann']);
    const step = (await api.steps.list(id))[1]!;
    if (computer === 'lacks') await api.shared.unlink(id, step.settings.sharedFrom!.insertId);
    expect(await signed('Bo')).toEqual(['Ann', 'Bo']);
    await api.steps.update(step.id, { title: 'Take half the dose' });
    expect(await signed('Ann')).toEqual(['Ann']);
  },
);

test.for(['', 'Ann', 'Cy'])(
  'a copy has what was typed, such as the author “%s”, and no sign-off',
  async (name) => {
    const { api, id, approve, guide } = await testApproval();
    const typed = { ...(await guide()).settings.sop, owner: 'Ann', docNumber: 'P-7' };
    typed.signoff = [
      { role: 'Prepared by', name, date: '' },
      { role: 'Approved by', name: '', date: '' },
    ];
    typed.revisions = [
      { revision: '0.9', date: '2025-12-24', author: 'Cy', change: 'First try' },
      { revision: '1.0', date: '', author: '', change: 'First issue' },
    ];
    await api.guides.update(id, { settings: { sop: typed } });
    // With a date other than today’s here, as in another time zone.
    const { sop } = (await approve()).settings;
    await api.guides.update(id, { settings: { sop: { ...sop, revision: '1.1' } } });
    expect((await api.guides.duplicate(id)).settings.sop).toEqual({ ...typed, revision: '1.1' });
  },
);

test('going back to a version takes no issued revision out of the document, and brings back what was signed with it', async () => {
  const { api, id, second, approve, guide } = await testApproval();
  const first = (await approve('1.0')).settings.approval.approvedVersionId!;
  await api.steps.update(second, { title: 'Copy' });
  const { sop } = (await approve('2.0')).settings;
  await api.versions.restore(first);
  expect((await api.steps.list(id))[1]!.title).toBe('Print');
  expect((await guide()).settings.sop).toEqual(sop);

  await api.guides.update(id, { settings: { sop: emptySop } });
  await api.versions.restore((await guide()).settings.approval.approvedVersionId!);
  expect((await guide()).settings.sop).toEqual(sop);
});

/** The text that stored approvals hold a digest of. */
async function approvedText(
  { api, id }: TestApproval,
  { title, description, settings }: Guide,
  context?: string,
) {
  const steps = (await api.steps.list(id)).map((s) => [
    s.id,
    null,
    s.title,
    s.description,
    s.skipped,
    s.imagePath,
    s.crop,
    s.click,
    s.annotations,
    s.settings,
  ]);
  return JSON.stringify({ context, title, description, sop: settings.sop, placeholders: [], steps });
}

test('the fingerprint keeps the form that stored approvals rely on', async () => {
  const t = await testApproval();
  const { api, second, approve } = t;
  await api.steps.update(second, { settings: { altText: 'Tray “2”' } });
  await api.settings.update({ placeholders: [{ key: 'Firm', value: 'Acme' }] });
  const guide = await approve();
  const text = await approvedText(t, guide, '[{"key":"Firm","value":"Acme"}]');
  expect(guide.settings.approval.fingerprint).toBe(sha256(text));
});

test('an approval from before linked copies were told from their stamps still holds', async () => {
  const t = await testApproval();
  const { api, db, files, id, second, approve, state } = t;
  const [guides, steps] = [new GuideRepo(db), new StepRepo(db)];
  const shared = new SharedSteps(db, guides, steps, files);
  const set = shared.create(id, [second], 'Printing');
  // Nor did the copies name the steps of their set.
  db.exec("UPDATE steps SET settings = json_remove(settings, '$.sharedFrom.original')");
  const guide = await approve();
  const { approval } = guide.settings;
  const fingerprint = sha256(await approvedText(t, guide));
  expect(fingerprint).not.toBe(approval.fingerprint);
  guides.update(id, { settings: { approval: { ...approval, fingerprint } } });
  expect(await state()).toBe('approved');
  await api.guides.update(set.id, { title: 'Other' });
  shared.sync();
  guides.touch(id);
  expect(await state()).toBe('approved');
});

test.for<[string, (t: TestApproval) => unknown, string[]]>([
  ['ticking a step done', (t) => t.api.steps.update(t.first, { status: 'done' }), []],
  ['tagging', (t) => t.api.guides.setTags([t.id], { add: ['x'] }), []],
  ['renaming a step', (t) => t.api.steps.update(t.first, { title: 'Start' }), ['Start: title']],
  ['removing blurs', (t) => t.api.steps.clearBlurs([t.first]), ['Open: annotations']],
  ['copying marks', (t) => t.api.steps.copyAnnotations(t.first, ['b'], [t.second]), ['Print: annotations']],
  [
    'formatting',
    (t) => t.api.steps.update(t.second, { description: '<p><em>Now</em></p>' }),
    ['Print: instructions formatting'],
  ],
  ['nesting', (t) => t.api.steps.rearrange([t.second], 'indent'), ['Print: position']],
  ['trashing', (t) => t.api.steps.trash([t.second]), ['Step removed']],
  ['adding', (t) => t.api.steps.create(t.id, {}), ['Step added']],
  ['an introduction', (t) => t.api.guides.update(t.id, { description: '<p>Hi</p>' }), ['Introduction']],
  [
    'a global placeholder',
    (t) => t.api.settings.update({ placeholders: [{ key: 'a', value: 'b' }] }),
    ['Global placeholders'],
  ],
])('after %s, list and comparison agree on what changed', async ([, change, labels]) => {
  const t = await testApproval();
  await t.approve();
  await change(t);
  expect((await t.api.guides.list())[0]!.approvalChanged).toBe(labels.length > 0);
  expect((await t.api.approval.comparison(t.id)).changes.map(({ label }) => label)).toEqual(labels);
});

test('only steps that were moved count as moved, and a change of settings shows its words', async () => {
  const { api, id, first, second, approve } = await testApproval();
  const [third, fourth] = [
    await api.steps.create(id, { title: 'Sign' }),
    await api.steps.create(id, { title: 'Send' }),
  ];
  await approve();
  const added = await api.steps.create(id, { title: 'Wait' });
  await api.steps.move([added.id], { kind: 'before', id: first });
  await api.steps.move([fourth.id], { kind: 'before', id: second });
  const textBlocks = [
    { id: 'c', type: 'warning', position: 'after-title', title: '', description: 'Hot' },
  ] as const;
  await api.steps.update(third.id, { settings: { textBlocks: [...textBlocks] } });
  expect((await api.approval.comparison(id)).changes).toEqual([
    { label: 'Step added', before: '', after: 'Wait\n' },
    { label: 'Send: position', before: '4', after: '3' },
    { label: 'Sign: settings', before: '', after: expect.stringContaining('Hot') },
  ]);
});

test('a failed approval leaves nothing behind', async () => {
  const { db, guide, approve, changes } = await testApproval();
  const before = await guide();
  changes();
  await expect(approve(' ')).rejects.toThrow('Enter the revision');
  db.exec(
    "CREATE TEMP TRIGGER full BEFORE INSERT ON guide_versions BEGIN SELECT RAISE(FAIL, 'disk full'); END",
  );
  await expect(approve()).rejects.toThrow('disk full');
  expect(await guide()).toEqual(before);
  expect(changes()).toBe(0);
});

test('an older record finds its version by content, until that is deleted', async () => {
  const { api, db, id, approve } = await testApproval();
  const { approvedVersionId } = (await approve()).settings.approval;
  db.exec(
    `UPDATE guides SET settings = json_remove(settings, '$.approval.approvedVersionId', '$.approval.approvedContext')`,
  );
  expect(await api.approval.comparison(id)).toMatchObject({
    available: true,
    changes: [],
    note: expect.stringContaining('older approval'),
  });
  await api.versions.delete(approvedVersionId!);
  expect(await api.approval.comparison(id)).toMatchObject({ available: false, revision: '1.0' });
});

test('an approval holds when its steps are made reusable, unlinked, and linked again by an undo', async () => {
  const { api, id, first, second, approve, state } = await testApproval();
  await api.steps.update(first, { description: `<p>Skip <a href="step:${second}">step 2</a></p>` });
  await approve();
  const set = await api.shared.create(id, [second], 'Printing');
  expect(await state()).toBe('approved');
  const steps = await api.steps.snapshot(id);
  const unlinked = steps.map((step) => ({ ...step, settings: { ...step.settings, sharedFrom: null } }));
  await api.steps.applySnapshot(id, unlinked);
  expect(await state()).toBe('approved');
  await api.steps.applySnapshot(id, steps);
  await api.steps.update(first, { title: 'Fill' });
  const { changes } = await api.approval.comparison(id);
  expect(changes.map(({ label }) => label)).toEqual(['Fill: title']);
  await approve('2.0');
  const before = await api.steps.snapshot(id);
  await api.shared.unlink(id, (await api.steps.list(id))[1]!.settings.sharedFrom!.insertId);
  expect(await state()).toBe('approved');
  await api.steps.applySnapshot(id, before);
  expect(await state()).toBe('approved');
  expect(set.title).toBe('Printing');
});

test('deleting the approved version costs no approval when linked steps are unlinked before or after', async () => {
  const { api, id, first, second, approve, state } = await testApproval();
  await api.shared.create(id, [first], 'Opening');
  await api.shared.create(id, [second], 'Printing');
  const { approvedVersionId } = (await approve()).settings.approval;
  const steps = await api.steps.list(id);
  const unlink = (place: number) => api.shared.unlink(id, steps[place]!.settings.sharedFrom!.insertId);
  await unlink(0);
  await api.versions.delete(approvedVersionId!);
  await api.guides.setTags([id], { add: ['Office'] });
  expect(await state()).toBe('approved');
  await unlink(1);
  expect(await state()).toBe('approved');
  await api.steps.update(steps[1]!.id, { title: 'Copy' });
  expect(await state()).toBe('changed');
});

test('the comparison shows the words of callouts and choices', async () => {
  const { api, id, first, second, approve } = await testApproval();
  const callout = {
    id: 'c',
    type: 'warning',
    position: 'after-title',
    title: 'Hot',
    description: '',
  } as const;
  const branch = { id: 'b', label: 'No paper', target: first };
  await api.steps.update(second, { settings: { textBlocks: [callout], branches: [branch] } });
  await approve();
  const textBlocks = [{ ...callout, description: '<p>Let it <b>cool</b></p>' }];
  await api.steps.update(first, { title: 'Fill' });
  expect((await api.approval.comparison(id)).changes).toMatchObject([{ label: 'Fill: title' }]);
  await api.steps.update(second, { settings: { textBlocks, branches: [{ ...branch, target: 'end' }] } });
  expect((await api.approval.comparison(id)).changes).toMatchObject([
    { label: 'Fill: title' },
    {
      label: 'Print: settings',
      before: 'Warning: Hot\n\nNo paper → Open',
      after: 'Warning: Hot\nLet it cool\n\nNo paper → end',
    },
  ]);

  const twin = await api.steps.create(id, { title: 'Fill' });
  await api.steps.update(second, { settings: { textBlocks: [callout], branches: [branch] } });
  await approve();
  await api.steps.update(second, { settings: { branches: [{ ...branch, target: twin.id }] } });
  expect((await api.approval.comparison(id)).changes).toMatchObject([
    { before: expect.stringContaining('Fill (step 1)'), after: expect.stringContaining('Fill (step 3)') },
  ]);
});

test('an approval holds while linked copies show what was approved', async () => {
  const { api, db, files, id, second, approve, state } = await testApproval();
  const [guides, steps] = [new GuideRepo(db), new StepRepo(db)];
  const shared = new SharedSteps(db, guides, steps, files);
  const set = shared.create(id, [second], 'Printing');
  await api.guides.update(id, { description: '<p>Print it</p>' });
  await approve();
  await api.approval.approve(set.id, { revision: '1', change: '', date: '2026-03-02', requestDate: '' });
  shared.sync();
  expect(await state()).toBe('approved');

  const query = { find: 'Print', matchCase: true, wholeWord: true };
  const scope = { kind: 'all' } as const;
  const found = await api.replace.find(query, scope);
  const keys = found.guides.flatMap(({ matches }) => matches.map(({ key }) => key));
  const { versions } = await api.replace.apply(query, 'Copy', scope, keys);
  expect(versions).toHaveLength(2);
  shared.sync();
  expect([await state(), (await api.steps.list(id))[1]!.title]).toEqual(['changed', 'Copy']);
  for (const { versionId } of versions) await api.versions.restore(versionId);
  shared.sync();
  expect([await state(), await api.steps.listTrash(id)]).toEqual(['approved', []]);
  expect((await api.approval.comparison(id)).changes).toEqual([]);
});
