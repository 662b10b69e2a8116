import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Annotation } from '@shared/annotations';
import { emptySop } from '@shared/export/sop';
import type { ImportOptions } from '@shared/transfer';
import sharp from 'sharp';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { CloudStandIn } from '../../../test/support/cloudService';
import type { StoredGuide } from '../../../test/support/cloudService/guides';
import { testCloud, testCloudService } from '../../../test/support/cloudService/testCloud';
import { comeToRest, TestComputer } from '../../../test/support/cloudService/testComputer';
import { Reply } from '../../../test/support/standInServer';
import { encryptFile } from '../cloud/container';
import { testFolder } from '../db/testLibrary';
import { picture } from '../service/testService';
import { writeBackup } from '../transfer/backup/backupFile';
import { backupGuides } from '../transfer/backup/backupGuides';
import { backupWork } from '../transfer/backup/backupWork';
import { Importer } from '../transfer/importer';
import { TestTransfer } from '../transfer/testTransfer';
import { writeArchive } from '../transfer/zip/writeArchive';

const LIST = 'GET /api/v1/sync/guides';
const drawn = { kind: 'blur', id: 'drawn', x: 1, y: 1, width: 5, height: 5, reason: 'manual' } as const;
const NOTHING = { pushed: 0, pulled: 0, conflicts: 0 };

let service: CloudStandIn;
let a: TestComputer;
let b: TestComputer;
/** One guide, by its id on each computer. */
let onA: string;
let onB: string;
/** A backup of the first computer. */
let earlier: string;

function addPicture(computer: TestComputer, guideId: string, mark: number) {
  writeFileSync(join(computer.library.files.ensureDir(guideId), `${mark}.png`), picture(mark));
  return computer.steps.setImage(computer.steps.create(guideId, { title: `Step ${mark}` }).id, `${mark}.png`);
}

beforeEach(async () => {
  service = await testCloudService();
  a = new TestComputer(service);
  b = new TestComputer(service);
  onA = a.guides.create({ title: 'Printer' }).id;
  addPicture(a, onA, 0);
  await a.sync.keep([onA]);
  [onB] = (await b.downloadAll()) as [string];
});

async function backUp({ library }: TestComputer): Promise<string> {
  const dataDir = dirname(library.pictures);
  const path = join(testFolder(), 'a.dovra-backup');
  await writeBackup(path, { dataDir, userData: dataDir, version: '1' }, { createdAt: '', auto: false });
  return path;
}

function restoreGuides(
  { library: { db, files, versions } }: TestComputer,
  backup: string,
  conflict: ImportOptions['conflict'] = 'copy',
) {
  const guides = backupGuides(backup, backupWork);
  return new Importer(db, files, versions).import(guides, { folderId: null, conflict });
}

async function editOnA(title = 'From A') {
  a.rename(onA, title);
  expect(await a.sync.run()).toEqual({ ...NOTHING, pushed: 1 });
}

it('carries steps, links and pictures, and sends each picture once', async () => {
  const steps = Array.from({ length: 9 }, (_, index) => addPicture(a, onA, index + 1));
  a.steps.update(steps[0]!.id, { description: `<p><a href="step:${steps[8]!.id}">last</a></p>` });
  await a.sync.run();
  service.requests.length = 0;
  await editOnA();
  expect(service.received('PUT *')).toHaveLength(1);

  expect(await b.sync.run()).toEqual({ ...NOTHING, pulled: 1 });
  const arrived = b.steps.snapshot(onB, { text: true });
  const titled = (title: string) => arrived.find((step) => step.title === title)!;
  expect(titled('Step 1').description).toContain(`step:${titled('Step 9').id}`);
  expect(readFileSync(b.library.files.pathFor(onB, titled('Step 9').imagePath!))).toEqual(picture(9));
  expect(b.library.versions.list(onB)).toMatchObject([{ label: 'Before cloud update', auto: false }]);

  service.requests.length = 0;
  expect([await a.sync.run(), await b.sync.run()]).toEqual([NOTHING, NOTHING]);
  expect(service.requests).toHaveLength(2);
});

it('keeps a picture that the other computer has lost', async () => {
  rmSync(a.library.files.pathFor(onA, '0.png'));
  await editOnA();
  expect(await b.sync.run()).toEqual({ ...NOTHING, pulled: 1 });
  expect(b.steps.list(onB)).toMatchObject([{ title: 'Step 0', imagePath: '0.png' }]);

  b.rename(onB, 'From B');
  await b.sync.run();
  await a.sync.run();
  expect(a.library.picturesOf(onA)).toEqual(['0.png']);
});

/** It is deleted on the second computer and changed on the first one, which wins. */
async function _bringBack(id: string, title: string) {
  b.steps.trash([id]);
  a.steps.update(id, { title });
  await a.sync.run();
  await b.sync.run();
  await b.sync.resolve(onB, 'cloud');
  expect(b.steps.list(onB)).toMatchObject([{ id, title }]);
  return b.steps.listTrash(onB)[0]!;
}

const _hide = (id: string, annotations: Annotation[]) =>
  b.steps.setImageEdits(id, { annotations, crop: null });

it('brings a deleted step back as the same one, and hides in versions what it hides', async () => {
  const { id } = b.steps.list(onB)[0]!;
  const version = b.library.versions.create(onB).id;
  b.steps.trash([id]);
  a.steps.update(id, { title: 'Changed' });
  await a.sync.run();
  await b.sync.run();
  await b.sync.resolve(onB, 'cloud');
  expect([b.steps.list(onB), b.steps.listTrash(onB)]).toMatchObject([[{ id, title: 'Changed' }], []]);
  b.steps.setImageEdits(id, { annotations: [drawn], crop: null });
  b.library.versions.restore(version);
  expect(b.steps.list(onB)).toMatchObject([{ id, title: 'Step 0', annotations: [drawn] }]);
});

it('keeps what only this computer knows of a guide when a newer version comes in', async () => {
  const notion = { id: 'page', url: '', at: '', title: 'Printer' };
  b.guides.update(onB, { settings: { published: { notion } } });
  const step = addPicture(b, onB, 1);
  b.steps.trash([step.id]);
  await b.sync.run();
  await a.sync.run();
  addPicture(a, onA, 2);
  await a.sync.run();
  expect(await b.sync.run()).toEqual({ ...NOTHING, pulled: 1 });
  expect(b.guides.require(onB).settings.published).toEqual({ notion });
  expect(b.steps.listTrash(onB)).toMatchObject([{ id: step.id, imagePath: '1.png' }]);
  b.steps.restore([step.id]);
  expect(b.steps.list(onB).map(({ title }) => title)).toEqual(['Step 0', 'Step 2', 'Step 1']);
});

it('keeps the approval of a guide, which holds for as long as its content does', async () => {
  const blur = { reason: 'manual', kind: 'blur', id: 'b', y: 3, x: 4, width: 1, height: 1 } as const;
  const [first] = a.steps.list(onA);
  a.steps.setImageEdits(first!.id, { crop: { height: 1, width: 1, y: 0, x: 0 }, annotations: [blur] });
  const branches = [{ target: first!.id, label: 'Again', id: '1' }];
  a.steps.create(onA, { title: 'Last', settings: { branches } });
  await a.sync.run();
  await b.sync.run();
  a.approve(onA);
  await a.sync.run();
  await b.sync.run();
  // Approved elsewhere: until it is approved here too, it prints as a draft.
  expect(b.stateOf(onB)).toBe('draft');
  b.guides.setTags([onB], { add: ['Office'] });
  await b.sync.run();
  await a.sync.run();
  expect([a.guides.require(onA).tags, a.stateOf(onA)]).toEqual([['Office'], 'approved']);

  const retitle = async (title: string) => {
    b.steps.update(b.steps.list(onB)[0]!.id, { title });
    await b.sync.run();
    await a.sync.run();
  };
  await retitle('Fixed');
  expect([a.stateOf(onA), b.stateOf(onB)]).toEqual(['changed', 'draft']);
  expect(a.approvals.comparison(onA).changes).toMatchObject([{ before: 'Step 0', after: 'Fixed' }]);
  await retitle('Step 0');
  expect(a.stateOf(onA)).toBe('approved');

  b.approve(onB);
  await b.sync.run();
  await a.sync.run();
  for (const change of ['trash', 'restore'] as const) {
    a.steps[change]([first!.id]);
    await a.sync.run();
    await b.sync.run();
    expect(b.stateOf(onB)).toBe(change === 'trash' ? 'changed' : 'approved');
  }
  // One approval of each computer.
  expect(a.guides.require(onA).settings.approval.history).toHaveLength(2);
});

it('keeps an approval and links when steps took the place of deleted ones that say the same', async () => {
  const own = ['Wash your hands', 'Dry them'].map((title) => a.steps.create(onA, { title }).id);
  await a.sync.run();
  await b.sync.run();
  const set = a.guides.create({ title: 'Hygiene' }).id;
  a.guides.update(set, { settings: { reusable: true } });
  a.steps.create(set, { title: 'Wash your hands' });
  a.steps.trash(own);
  a.shared.insert(set, onA, null);
  a.steps.create(onA, { title: 'Dry them' });
  a.approve(onA);
  const stepsOnA = () => a.steps.list(onA).map(({ id, settings }) => [id, settings.sharedFrom]);
  const steps = stepsOnA();
  await a.sync.run();
  await b.sync.run();
  b.guides.setTags([onB], { add: ['Office'] });
  await b.sync.run();
  await a.sync.run();
  expect(a.guides.require(onA).tags).toEqual(['Office']);
  expect(a.stateOf(onA)).toBe('approved');
  expect(stepsOnA()).toEqual(steps);
});

it('leads a choice to no other step on one computer than on the other', async () => {
  const [ask, next] = ['Done?', 'Go on'].map((title) => a.steps.create(onA, { title }).id);
  a.steps.update(ask!, { settings: { branches: [{ id: 'yes', label: 'Yes', target: next! }] } });
  await a.sync.run();
  await b.sync.run();
  const leadTo = ({ steps }: TestComputer, id: string) =>
    steps.list(id).flatMap(({ settings }) => settings.branches.map(({ target }) => steps.get(target)?.title));
  expect(leadTo(b, onB)).toEqual(['Go on']);
  // The new step says the same as the deleted one.
  b.steps.trash([b.steps.list(onB).at(-1)!.id]);
  b.steps.create(onB, { title: 'Go on' });
  await b.sync.run();
  await a.sync.run();
  expect(leadTo(a, onA)).toEqual([undefined]);
});

it('brings an approved guide to a new computer with its sign-off, which the first edit there leaves whole', async () => {
  a.approve(onA);
  await a.sync.run();
  const { sop } = a.guides.require(onA).settings;
  const c = new TestComputer(service);
  const [onC] = await c.downloadAll();
  expect([c.guides.require(onC!).settings.sop, c.stateOf(onC!)]).toEqual([sop, 'draft']);
  c.rename(onC!, 'Corrected');
  await c.sync.run();
  await a.sync.run();
  expect([a.guides.require(onA).settings.sop, a.stateOf(onA)]).toEqual([sop, 'changed']);
});

it.each<[string, () => unknown]>([
  [
    'the cloud',
    async () => {
      b.rename(onB, 'From B');
      await b.sync.run();
      await a.sync.resolve(onA, 'cloud');
    },
  ],
  ['its history', () => a.sync.restore(onA, 1)],
  ['a backup', () => restoreGuides(a, earlier, 'replace')],
])('keeps signatures when an earlier state comes from %s, also on other computers', async (_, bring) => {
  earlier = await backUp(a);
  a.approve(onA);
  const { sop } = a.guides.require(onA).settings;
  await bring();
  expect(a.guides.require(onA).settings.sop).toEqual(sop);
  await a.sync.run();
  await b.sync.run();
  expect(b.guides.require(onB).settings.sop).toEqual(sop);
});

it('brings the copy that somebody chose to other computers with its own signatures', async () => {
  const { sop } = a.guides.require(onA).settings;
  b.approve(onB);
  await b.sync.run();
  a.rename(onA, 'From A');
  await a.sync.run();
  await a.sync.resolve(onA, 'mine');
  await b.sync.run();
  await a.sync.run();
  expect([a.guides.require(onA), b.guides.require(onB)].map(({ settings }) => settings.sop)).toEqual([
    sop,
    sop,
  ]);
});

const request = { reviewer: 'Bo', note: '' };

it.each<[string, () => unknown]>([
  ['nothing', () => {}],
  ['an approval', () => b.approve(onB)],
  ['a request', () => b.approvals.request(onB, request)],
  ['a refusal', () => b.approvals.request(onB, request) && b.approvals.requestChanges(onB, 'Shorter')],
])('leaves every signature of another computer out of a copy, with %s here', async (_, decide) => {
  decide();
  await b.sync.run();
  await a.sync.run();
  for (const revision of ['1.0', '1.1']) {
    const anton = { by: 'Anton', at: '2026-03-03T00:00:00.000Z' };
    a.approvals.approve(onA, { revision, change: 'Valve', date: '2026-03-03', requestDate: '' }, anton);
    await a.sync.run();
    await b.sync.run();
  }
  expect(b.guides.require(onB).settings.sop.approver).toBe('Anton');
  const revisions = ['1.0', '1.1'].map((revision) => ({ revision, date: '', author: '', change: 'Valve' }));
  expect(b.guides.duplicate(onB).settings.sop).toEqual({ ...emptySop, revision: '1.1', revisions });
});

it('takes a review for no change of the guide', async () => {
  a.approvals.request(onA, request);
  b.rename(onB, 'From B');
  await b.sync.run();
  a.approvals.requestChanges(onA, 'Shorter');
  expect(await a.sync.run()).toEqual({ ...NOTHING, pulled: 1 });
  expect(a.guides.require(onA)).toMatchObject({
    title: 'From B',
    settings: { approval: { status: 'draft' } },
  });
  // An approval also fills in the document information, which is synced.
  a.approve(onA);
  expect(await a.sync.run()).toEqual({ ...NOTHING, pushed: 1 });
});

describe('linked copies of reusable steps', () => {
  const UNIQUE = '00000000-0000-4000-8000-000000000001.png';
  let set: string;
  const titlesOn = ({ steps }: TestComputer, id: string) => steps.list(id).map(({ title }) => title);
  const setsOn = ({ steps }: TestComputer, id: string) =>
    steps.list(id).map(({ settings }) => settings.sharedFrom?.guideId);

  beforeEach(() => {
    set = a.guides.create({ title: 'Set' }).id;
    a.guides.update(set, { settings: { reusable: true } });
    for (const title of ['One', 'Two']) a.steps.create(set, { title });
    a.shared.insert(set, onA, null);
  });

  async function changeSet(computer: TestComputer, id: string, title: string) {
    computer.steps.update(computer.steps.list(id)[0]!.id, { title });
    computer.shared.sync();
    await computer.sync.run();
  }

  it('are the same where their set is missing, and follow it from there', async () => {
    await a.sync.run();
    await b.sync.run();
    expect(setsOn(b, onB)).toEqual([undefined, set, set]);
    for (const title of ['New', 'Newer']) {
      a.steps.update(a.steps.list(set)[0]!.id, { title });
      a.shared.sync();
      b.rename(onB, `${title} on B`);
      await b.sync.run();
      expect(await a.sync.run()).toEqual({ ...NOTHING, pulled: 1, pushed: 1 });
      await b.sync.run();
      expect([a.titles(), setsOn(a, onA)]).toEqual([[`${title} on B`], [undefined, set, set]]);
      expect([titlesOn(a, onA), titlesOn(b, onB)]).toEqual(Array(2).fill(['Step 0', title, 'Two']));
    }
    // Only the guide hides it: the set is not there.
    a.steps.create(set, { title: 'Pictured', imagePath: UNIQUE });
    a.shared.sync();
    await comeToRest([a, b]);
    b.steps.setImageEdits(b.steps.list(onB).at(-1)!.id, { crop: null, annotations: [drawn] });
    await comeToRest([b, a]);
    expect(a.steps.list(onA).at(-1)!.annotations).toEqual([drawn]);
    // Whoever unlinks them there does not lose that to the next change of the set.
    b.shared.unlink(onB, b.steps.list(onB)[1]!.settings.sharedFrom!.insertId);
    b.steps.update(b.steps.list(onB)[1]!.id, { title: 'Own' });
    await b.sync.run();
    await a.sync.run();
    await changeSet(a, set, 'Newest');
    expect([titlesOn(a, onA)[1], new Set(setsOn(a, onA))]).toEqual(['Own', new Set([undefined])]);
  });

  it('ask nobody where another computer, which lacks their set, edited the guide after they had followed it', async () => {
    await a.sync.run();
    await b.sync.run();
    a.steps.trash([a.steps.list(set)[1]!.id]);
    await changeSet(a, set, 'New');
    b.rename(onB, 'From B');
    expect(await b.sync.run()).toEqual({ ...NOTHING, pushed: 1 });
    await comeToRest([a, b]);
    expect([a.titles(), titlesOn(a, onA), titlesOn(b, onB)]).toEqual([
      ['From B'],
      ['Step 0', 'New'],
      ['Step 0', 'New'],
    ]);
  });

  it('find their set on a computer that gets it later', async () => {
    await a.sync.run();
    await b.sync.run();
    await a.sync.keep([set]);
    await b.downloadAll();
    expect(setsOn(b, onB)).toEqual([undefined, set, set]);
    await changeSet(b, set, 'From B');
    expect(titlesOn(b, onB)).toEqual(['Step 0', 'From B', 'Two']);
  });

  it('wait for the next pull in a guide that was edited before its set came', async () => {
    await a.sync.run();
    await b.sync.run();
    await a.sync.keep([set]);
    b.rename(onB, 'From B');
    await b.downloadAll();
    expect(b.guides.require(onB).title).toBe('From B');
    await b.sync.run();
    await a.sync.run();
    await editOnA();
    await b.sync.run();
    expect(setsOn(b, onB)).toEqual([undefined, set, set]);
  });

  it('are linked on every computer that has their set', async () => {
    a.guides.update(set, { settings: { importedFrom: 'dovra:elsewhere' } });
    await a.sync.keep([set]);
    const [setOnB] = (await b.downloadAll()) as [string];
    await a.sync.run();
    await b.sync.run();
    expect(setsOn(b, onB)).toEqual([undefined, setOnB, setOnB]);
    await changeSet(b, setOnB, 'From B');
    await a.sync.run();
    expect([titlesOn(a, onA), setsOn(a, onA)]).toEqual([
      ['Step 0', 'From B', 'Two'],
      [undefined, set, set],
    ]);
    expect([a.shared.sync(), b.shared.sync()]).toEqual([0, 0]);
    expect([await a.sync.run(), await b.sync.run()]).toEqual([NOTHING, NOTHING]);

    b.shared.unlink(onB, b.steps.list(onB)[1]!.settings.sharedFrom!.insertId);
    await b.sync.run();
    await a.sync.run();
    expect(setsOn(a, onA)).toEqual([undefined, undefined, undefined]);
  });

  it('are not sent back and forth while a conflict of their set is open', async () => {
    await a.sync.keep([set]);
    const [setOnB] = (await b.downloadAll()) as [string];
    await comeToRest([a, b]);
    a.steps.update(a.steps.list(set)[0]!.id, { title: 'From A' });
    b.steps.update(b.steps.list(setOnB)[0]!.id, { title: 'From B' });
    await comeToRest([a, b]);
    expect([titlesOn(a, onA)[1], titlesOn(b, onB)[1]]).toEqual(['From A', 'From B']);

    b.rename(onB, 'Renamed');
    await comeToRest([a, b]);
    expect([titlesOn(b, onB)[1], a.titles()]).toEqual(['From B', ['Renamed']]);

    await b.sync.resolve(setOnB, 'mine');
    await comeToRest([a, b]);
    expect(titlesOn(a, onA)[1]).toBe('From B');
    expect([await a.sync.run(), await b.sync.run()]).toEqual([NOTHING, NOTHING]);
  });

  it('are not sent back and forth when their set is no longer synced', async () => {
    await a.sync.keep([set]);
    await b.downloadAll();
    await comeToRest([a, b]);
    for (const computer of [a, b]) {
      await computer.sync.stop(set, false);
      computer.steps.update(computer.steps.list(set)[0]!.id, { title: computer === a ? 'From A' : 'From B' });
      computer.shared.sync();
    }
    await comeToRest([a, b]);
    // Each has a set of its own now.
    expect([titlesOn(a, onA)[1], titlesOn(b, onB)[1]]).toEqual(['From A', 'From B']);
    b.rename(onB, 'Renamed');
    await comeToRest([a, b]);
    expect([titlesOn(a, onA)[1], titlesOn(b, onB)[1], a.titles()]).toEqual(['From A', 'From B', ['Renamed']]);
  });

  it('follow their set on no computer once an undo unlinked them', async () => {
    await a.sync.keep([set]);
    const [setOnB] = (await b.downloadAll()) as [string];
    await a.sync.run();
    await b.sync.run();
    const linked = a.steps.snapshot(onA);
    const unlinked = linked.map((step) => ({ ...step, settings: { ...step.settings, sharedFrom: null } }));
    a.steps.applySnapshot(onA, unlinked);
    await a.sync.run();
    await b.sync.run();
    await changeSet(b, setOnB, 'New');
    await a.sync.run();
    expect([titlesOn(a, onA), titlesOn(b, onB)]).toEqual(Array(2).fill(['Step 0', 'One', 'Two']));
  });
});

it('does not take linked copies of reusable steps for outdated on another computer', async () => {
  const set = a.guides.create({ title: 'Set' }).id;
  a.guides.update(set, { settings: { reusable: true } });
  const step = a.steps.create(set, { title: 'Old' });
  a.shared.insert(set, onA, null);
  await a.sync.keep([set]);
  await a.sync.run();
  // Restored from a backup of the first, so that both know the set by one id.
  const second = new TestComputer(service);
  const copy = ['guides', 'steps', 'guide_sync'].map(
    (t) => `INSERT INTO main.${t} SELECT * FROM first.${t};`,
  );
  second.library.db.exec(`ATTACH '${a.library.db.name}' AS first; ${copy.join(' ')} DETACH first`);

  a.steps.update(step.id, { title: 'New' });
  expect(a.shared.sync()).toBe(1);
  expect([await a.sync.run(), await second.sync.run()]).toMatchObject([{ pushed: 2 }, { pulled: 2 }]);
  expect(second.shared.sync()).toBe(0);
  expect(second.steps.list(onA).map(({ title }) => title)).toEqual(['Step 0', 'New']);
});

it.each(['nobody', 'somebody'])(
  'takes copies that followed their set for no edit (%s edited too)',
  async (who) => {
    const set = a.guides.create({ title: 'Set' }).id;
    a.guides.update(set, { settings: { reusable: true } });
    const step = a.steps.create(set, { title: 'Old' });
    a.shared.insert(set, onA, null);
    await a.sync.keep([set]);
    await a.sync.run();
    await b.downloadAll();
    await b.sync.run();

    a.steps.update(step.id, { title: 'New' });
    a.shared.sync();
    expect(await a.sync.run()).toEqual({ ...NOTHING, pushed: 2 });
    // The set arrives, and the guide does not.
    const cloudId = b.library.db
      .prepare('SELECT cloud_id FROM guide_sync WHERE guide_id = ?')
      .pluck()
      .get(onB);
    service.fault(`GET */guides/${cloudId}`, new Reply(500));
    expect(await b.sync.run()).toEqual({ ...NOTHING, pulled: 1 });
    if (who === 'somebody') b.rename(onB, 'From B');
    const result = who === 'somebody' ? { pushed: 1 } : { pulled: 1 };
    expect(await b.sync.run()).toEqual({ ...NOTHING, ...result });
    expect(b.steps.list(onB).map(({ title }) => title)).toEqual(['Step 0', 'New']);
  },
);

it('uploads a guide only after its queued scans', async () => {
  a.scanned = async () => {
    await new Promise(setImmediate);
    a.rename(onA, 'Blurred');
  };
  await editOnA();
  await b.sync.run();
  expect(b.titles()).toEqual(['Blurred']);
});

it.each([
  ['both', ['Copy of From B', 'From A'], 'From A'],
  ['cloud', ['From A'], 'From A'],
  ['mine', ['From B'], 'From B'],
] as const)('leaves a conflict alone until it is settled with %s', async (choice, here, there) => {
  await editOnA();
  b.rename(onB, 'From B');
  const reads = () => service.received('GET /storage/*').length;
  const before = reads();
  expect(await b.sync.run()).toEqual({ ...NOTHING, conflicts: 1 });
  expect(reads() - before).toBe(1);
  expect([b.titles(), await b.sync.badges()]).toEqual([['From B'], { [onB]: 'conflict' }]);
  await b.sync.resolve(onB, choice);
  await a.sync.run();
  expect([b.titles(), a.titles(), await b.sync.badges()]).toEqual([here, [there], { [onB]: 'synced' }]);
});

it.each<[string, (computer: TestComputer, id: string) => unknown, number]>([
  ['nothing', (computer, id) => computer.rename(id, 'Alike'), 0],
  ['a title', (computer, id) => computer.rename(id, computer === a ? 'From A' : 'From B'), 1],
  ['their approval', (computer, id) => computer.approve(id), 1],
  [
    'a lost picture',
    (computer, id) => {
      computer.rename(id, 'Alike');
      if (computer === b) rmSync(computer.library.files.pathFor(id, '0.png'));
    },
    1,
  ],
])(
  'settles a conflict by itself only where both sides are the same (%s differs)',
  async (_, work, conflicts) => {
    work(a, onA);
    await a.sync.run();
    work(b, onB);
    expect(await b.sync.run()).toEqual({ ...NOTHING, conflicts });
    expect(await b.sync.badges()).toEqual({ [onB]: conflicts ? 'conflict' : 'synced' });
    // They are compared again only after a change.
    service.requests.length = 0;
    expect(await b.sync.run()).toEqual({ ...NOTHING, conflicts });
    expect(service.requests).toHaveLength(1);
  },
);

it.each(['mine', 'both', 'cloud'] as const)(
  'hides on both sides what one had hidden, settled with %s',
  async (choice) => {
    const [onIt] = a.steps.list(onA);
    a.steps.setImageEdits(onIt!.id, { crop: null, annotations: [drawn] });
    await a.sync.run();
    b.rename(onB, 'From B');
    await b.sync.run();
    await b.sync.resolve(onB, choice);
    await a.sync.run();
    const hidden = (computer: TestComputer) =>
      computer.guides.list().map(({ id }) => computer.steps.list(id)[0]!.annotations.length);
    expect([hidden(a), hidden(b)]).toEqual([[1], choice === 'both' ? [1, 1] : [1]]);
  },
);

it('hides in a deleted step that comes back from a colleague what they hid in it', async () => {
  const solid = { width: 9, height: 9, channels: 3, background: 'red' } as const;
  writeFileSync(
    join(a.library.files.ensureDir(onA), '1.png'),
    await sharp({ create: solid }).png().toBuffer(),
  );
  a.steps.create(onA, { title: 'Pictured', imagePath: '1.png' });
  await a.sync.run();
  await b.sync.run();
  const version = b.library.versions.create(onB);
  const colleague = new TestTransfer();
  async function send(from: TestTransfer, id: string, to: TestTransfer): Promise<string> {
    const [path] = (await from.api.share([id]))!;
    const { imported } = await to.api.import([to.pick(path!)], { folderId: null, conflict: 'replace' });
    return imported[0]!.guideId;
  }
  const theirs = await send(a.library, onA, colleague);
  b.steps.trash([b.steps.list(onB)[1]!.id]);
  await b.sync.run();
  await a.sync.run();
  colleague.steps.setImageEdits(colleague.steps.list(theirs)[1]!.id, { crop: null, annotations: [drawn] });
  await send(colleague, theirs, a.library);
  await a.sync.run();
  await b.sync.run();
  expect(b.steps.list(onB)[1]).toMatchObject({ title: 'Pictured', annotations: [drawn] });
  b.library.versions.restore(version.id);
  expect(b.steps.list(onB)[1]).toMatchObject({ title: 'Pictured', annotations: [drawn] });
});

it('counts an upload that another computer overtook as a conflict', async () => {
  b.rename(onB, 'From B');
  service.fault('POST */finish', () => editOnA());
  expect(await b.sync.run()).toEqual({ ...NOTHING, conflicts: 1 });
  expect((await b.sync.status()).lastError).toBeNull();
});

describe('an upload whose answer was lost', () => {
  it.each(['nothing', 'here', 'there'])('passes for no conflict when %s was edited since', async (where) => {
    a.rename(onA, 'From A');
    service.fault('POST */finish', 'drop-answer');
    await a.sync.run();
    a.start();
    if (where === 'here') a.rename(onA, 'Later');
    if (where === 'there') {
      await b.sync.run();
      b.rename(onB, 'Later');
      await b.sync.run();
    }
    expect(await a.sync.run()).toEqual({
      pushed: Number(where === 'here'),
      pulled: Number(where === 'there'),
      conflicts: 0,
    });
    await b.sync.run();
    expect([a.titles(), b.titles()]).toEqual(Array(2).fill([where === 'nothing' ? 'From A' : 'Later']));
  });

  it('is still a conflict when another computer was first', async () => {
    a.rename(onA, 'From A');
    service.fault('POST */finish', 'drop');
    await a.sync.run();
    b.rename(onB, 'From B');
    await b.sync.run();
    expect([await a.sync.run(), await a.sync.run()]).toMatchObject([{ conflicts: 1 }, { conflicts: 1 }]);
    expect(a.titles()).toEqual(['From A']);
  });

  it.each(['drop', 'drop-answer'] as const)(
    'leaves one cloud guide after a second try (%s)',
    async (fault) => {
      const second = a.guides.create({ title: 'Second' }).id;
      service.fault('POST */finish', fault);
      await expect(a.sync.keep([second])).rejects.toThrow('Second');
      await a.sync.keep([second]);
      expect(await a.sync.status()).toMatchObject({
        guides: [{ state: 'synced' }, { guideId: second, state: 'synced' }],
        cloudOnly: [],
        removed: [],
      });
    },
  );
});

it('sends an edit made during an upload with the next pass', async () => {
  service.fault('PUT *', () => a.rename(onA, 'Meanwhile'));
  await editOnA();
  expect(await a.sync.run()).toEqual({ ...NOTHING, pushed: 1 });
});

it.each(['downloading', 'writing pictures'])('keeps an edit made while %s', async (moment) => {
  const edit = () => b.rename(onB, 'Meanwhile');
  if (moment === 'downloading') service.fault('GET /storage/*', edit);
  if (moment === 'writing pictures')
    vi.spyOn(b.library.files, 'ensureDir').mockImplementationOnce((id) => {
      queueMicrotask(edit);
      return b.library.files.dirFor(id);
    });
  await editOnA();

  expect(await b.sync.run()).toMatchObject({ pulled: 0, conflicts: 0 });
  const { guides, lastError } = await b.sync.status();
  expect([guides.at(-1), lastError]).toMatchObject([{ title: 'Meanwhile', state: 'conflict' }, null]);
});

it('replaces no guide while the page holds unsaved input for it', async () => {
  await editOnA();
  service.fault('GET /storage/*', () => b.sync.hold(onB));
  expect([await b.sync.run(), b.titles()]).toEqual([NOTHING, ['Printer']]);
  service.requests.length = 0;
  expect([await b.sync.run(), service.requests.length]).toEqual([NOTHING, 1]);
  await b.sync.hold(null);
  expect(await b.sync.run()).toEqual({ ...NOTHING, pulled: 1 });
});

it('sees an edit that was made after the clock was set back', async () => {
  await editOnA();
  b.library.db.prepare("UPDATE guides SET title = 'From B', updated_at = '2001-01-01T00:00:00.000Z'").run();
  expect(await b.sync.run()).toEqual({ ...NOTHING, conflicts: 1 });
});

it.each(['', '<html>', '{"guides":{}}', '{"guides":[null]}'])(
  'unlinks nothing for the list %j',
  async (body) => {
    service.fault(LIST, new Reply(200, body), 2);
    await expect(a.sync.run()).rejects.toThrow('couldn’t read');
    expect(await a.sync.status()).toMatchObject({
      removed: [],
      lastError: expect.stringContaining('couldn’t read'),
    });
    expect((await a.sync.status()).guides).toMatchObject([{ guideId: onA, state: 'synced' }]);
  },
);

it.each(['before', 'during'])(
  'keeps a guide that was removed from the cloud %s a pass, and says so once',
  async (when) => {
    b.rename(onB, 'From B');
    if (when === 'before') await a.sync.stop(onA, true);
    else service.fault('POST /api/v1/sync/guides', () => a.sync.stop(onA, true));
    expect(await b.sync.run()).toEqual(NOTHING);
    expect(await b.sync.badges()).toEqual({});
    expect(await b.sync.status()).toMatchObject({ guides: [], cloudOnly: [], removed: ['From B'] });
    expect([(await b.sync.status()).removed, b.titles(), a.titles()]).toEqual([[], ['From B'], ['Printer']]);
  },
);

it('keeps the links of one account while another is signed in', async () => {
  const other = await testCloudService();
  const own = a.guides.create({ title: 'Own' }).id;
  const signIn = (account: CloudStandIn) => a.start(testCloud(account).transport);
  const signOut = async () => {
    const { api, transport } = testCloud(service);
    await api.disconnect();
    a.start(transport);
  };
  signIn(other);
  await a.sync.keep([own]);
  await signOut();
  expect(await a.sync.badges()).toEqual({ [onA]: 'synced', [own]: 'synced' });
  signIn(other);
  a.rename(onA, 'Edited meanwhile');
  expect(await a.sync.run()).toEqual(NOTHING);
  expect(await a.sync.status()).toMatchObject({ guides: [{ guideId: own }], removed: [], lastError: null });
  signIn(other);
  expect(await a.sync.badges()).toEqual({ [own]: 'synced' });
  signIn(service);
  expect(await a.sync.badges()).toEqual({ [onA]: 'local' });
  expect(await a.sync.run()).toEqual({ ...NOTHING, pushed: 1 });
  expect(await a.sync.status()).toMatchObject({ guides: [{ guideId: onA }], cloudOnly: [], removed: [] });

  signIn(other);
  await a.sync.keep([onA, own]);
  expect(a.titles()).toEqual([...other.guides.values()].map(({ revisions }) => revisions[0]!.title).sort());
});

it('shows no badge until a list when the account is signed in to again', async () => {
  service.token += '2';
  a.start();
  expect(await a.sync.badges()).toEqual({});
  await a.learnAccount();
  expect(await a.sync.badges()).toEqual({ [onA]: 'synced' });
});

it('shows the badges of an earlier library until a list tells that they are another account’s', async () => {
  const other = testCloud(await testCloudService()).transport;
  a.library.db.exec("UPDATE guide_sync SET account = ''");
  a.start(other);
  expect(await a.sync.badges()).toEqual({ [onA]: 'synced' });
  await a.learnAccount();
  a.start(other);
  expect(await a.sync.badges()).toEqual({});
  a.start();
  await a.learnAccount();
  expect(await a.sync.badges()).toEqual({ [onA]: 'synced' });
});

it('ends the link of a guide that its account no longer lists', async () => {
  a.start();
  service.guides.clear();
  expect(await a.sync.status()).toMatchObject({ guides: [], removed: ['Printer'] });
});

it('goes back to an older revision, which then travels as a new one', async () => {
  await editOnA();
  expect(await b.sync.history(onB)).toMatchObject([
    { revision: 2, latest: true, here: false, pictures: 1, steps: 1 },
    { revision: 1, latest: false, here: true },
  ]);
  await expect(a.sync.restore(onA, 1.5)).rejects.toThrow('Choose a version to restore.');
  await a.sync.restore(onA, 1);
  expect(a.library.versions.list(onA)).toMatchObject([{ label: 'Before restoring from the cloud' }]);
  await a.sync.run();
  expect((await a.sync.status()).guides).toMatchObject([{ title: 'Printer', revision: 3, state: 'synced' }]);
});

it('keeps the guides that can be uploaded and names the first that cannot', async () => {
  const [one, two] = ['One', 'Two'].map((title) => a.guides.create({ title }).id) as [string, string];
  service.fault('POST /api/v1/sync/guides', new Reply(200, { id: '../backups' }));
  await expect(a.sync.keep([onA, one, 'gone', two])).rejects.toThrow(
    '2 guides couldn’t be uploaded. One: Dovra Cloud sent a guide id Dovra can’t use.',
  );
  expect(Object.keys(await a.sync.badges())).toEqual([onA, two]);
});

it('links no guide that was deleted during its upload', async () => {
  a.rename(onA, 'Last words');
  service.fault('POST */finish', () => a.guides.delete([onA]));
  await a.sync.run();
  expect(await a.sync.status()).toMatchObject({
    lastError: null,
    guides: [],
    cloudOnly: [{ title: 'Last words' }],
  });
});

it.each([
  ['linked', 'synced'],
  ['unlinked', 'synced'],
  ['unlinked, and had another picture for a while', 'synced'],
  ['changed since it was unlinked', 'conflict'],
])('adds no second copy of a guide that is here already (%s)', async (how, state) => {
  const [id] = service.guides.keys();
  if (how !== 'linked') await b.sync.stop(onB, false);
  if (state === 'conflict') b.steps.create(onB, { title: 'From B' });
  if (how.includes('picture')) {
    const step = b.steps.list(onB)[0]!;
    for (const file of ['other.png', step.imagePath!]) b.steps.refreshImage(step.id, file, step);
  }
  expect([await b.sync.download(id!), b.titles()]).toEqual([onB, ['Printer']]);
  expect((await b.sync.status()).guides).toMatchObject([{ guideId: onB, state }]);
  expect(await b.sync.run()).toEqual({ ...NOTHING, conflicts: Number(state === 'conflict') });
});

describe('a guide that the cloud has already', () => {
  it.each(['synced', 'conflict'])('is linked again when it is kept once more (%s)', async (state) => {
    const other = a.guides.create({ title: 'Printer' }).id;
    await a.sync.stop(onA, false);
    if (state === 'conflict') a.steps.create(onA, { title: 'Older' });
    expect([await a.sync.keep([onA]), service.guides.size]).toEqual([NOTHING, 1]);
    expect((await a.sync.status()).guides).toMatchObject([{ guideId: onA, state }]);
    expect(await a.sync.run()).toEqual({ ...NOTHING, conflicts: Number(state === 'conflict') });
    // A copy is another guide.
    expect(await a.sync.keep([onA, other])).toEqual({ ...NOTHING, pushed: 1 });
  });

  it('is not sent a second time while the cloud’s one cannot be read', async () => {
    await a.sync.stop(onA, false);
    const other = a.guides.create({ title: 'Other' }).id;
    service.fault('GET /storage/*', 'drop');
    await expect(a.sync.keep([onA, other])).rejects.toThrow('Printer: Couldn’t reach Dovra Cloud');
    await a.sync.keep([onA, other]);
    expect([service.guides.size, (await a.sync.status()).cloudOnly]).toEqual([2, []]);
  });

  it.each<[string, (guide: StoredGuide) => unknown]>([
    ['was sealed with another key', (guide) => (guide.key = Buffer.alloc(32).toString('base64'))],
    [
      'was made by a newer version',
      async ({ key, revisions: [newest] }) => {
        const path = join(testFolder(), 'newer');
        const manifest = { format: 'dovra-guide', version: 2 };
        await writeArchive(path, [['manifest.json', Buffer.from(JSON.stringify(manifest))]]);
        const { size } = await encryptFile(path, newest!.file.path!, Buffer.from(key, 'base64'));
        newest!.file.size = size;
      },
    ],
  ])('keeps no other guide of its title out when it %s', async (_, change) => {
    await change([...service.guides.values()][0]!);
    const other = b.guides.create({ title: 'Printer' }).id;
    await b.sync.stop(onB, false);
    expect(await b.sync.keep([other])).toEqual({ ...NOTHING, pushed: 1 });
  });

  it('is read once, however many other guides of its title are kept', async () => {
    await b.sync.stop(onB, false);
    const reads = () => service.received('GET /storage/*').length;
    const before = reads();
    for (let count = 0; count < 3; count += 1) await b.sync.keep([b.guides.create({ title: 'Printer' }).id]);
    expect(reads() - before).toBe(1);
    await b.sync.keep([onB]);
    expect((await b.sync.status()).cloudOnly).toEqual([]);
  });

  it.each(['synced', 'conflict'])('is linked again when it comes back from a backup (%s)', async (state) => {
    const backup = await backUp(a);
    a.guides.delete([onA]);
    if (state === 'conflict') b.rename(onB, 'From B');
    await b.sync.run();
    const { imported } = await restoreGuides(a, backup);
    expect([imported, a.titles()]).toMatchObject([[{ guideId: onA }], ['Printer']]);
    expect(await a.sync.run()).toEqual({ ...NOTHING, conflicts: Number(state === 'conflict') });
    expect(await a.sync.status()).toMatchObject({ guides: [{ guideId: onA, state }], cloudOnly: [] });
    // Beside the guide itself, it comes back as a copy.
    await restoreGuides(a, backup);
    expect((await a.sync.status()).guides).toMatchObject([{ guideId: onA, state }]);
    expect(await a.sync.keep(a.guides.list().map(({ id }) => id))).toEqual({ ...NOTHING, pushed: 1 });
  });

  it('is linked to a guide from a backup only if that was still kept when it was deleted', async () => {
    const backup = await backUp(a);
    const linkedAgain = async () => {
      a.guides.delete([onA]);
      await restoreGuides(a, backup);
      return (await a.sync.status()).guides.map(({ guideId }) => guideId);
    };
    await a.sync.stop(onA, false);
    expect(await linkedAgain()).toEqual([]);
    expect([await a.sync.keep([onA]), service.guides.size]).toEqual([NOTHING, 1]);
    expect(await linkedAgain()).toEqual([onA]);
  });
});

it('makes one copy when both sides of a conflict are kept, however often that is tried', async () => {
  await editOnA();
  b.rename(onB, 'From B');
  const pictures = () => readdirSync(b.library.pictures).length;
  for (const stage of ['GET */guides/*', 'GET /storage/*']) {
    service.fault(stage, new Reply(500), 9);
    await expect(b.sync.resolve(onB, 'both')).rejects.toThrow();
    service.clearFaults();
    expect([b.titles(), pictures()]).toEqual([['From B'], 1]);
  }
  const inWay = "CREATE TRIGGER full BEFORE INSERT ON steps WHEN NEW.guide_id = '";
  b.library.db.exec(`${inWay}${onB}' BEGIN SELECT RAISE(ABORT, 'full'); END`);
  await expect(b.sync.resolve(onB, 'both')).rejects.toThrow('full');
  b.library.db.exec('DROP TRIGGER full');
  expect([b.titles(), pictures()]).toEqual([['From B'], 1]);
  await b.sync.resolve(onB, 'both');
  expect([b.titles(), pictures()]).toEqual([['Copy of From B', 'From A'], 2]);
});

it('refuses answers that are about another guide', async () => {
  const other = a.guides.create({ title: 'Other' }).id;
  await a.sync.keep([other]);
  for (const title of ['Other 2', 'Other 3']) {
    a.rename(other, title);
    await a.sync.run();
  }
  await editOnA();
  const [first, second] = [...service.guides.keys()];
  const about = await testCloud(service).transport.request(`/api/v1/sync/guides/${second}`);
  service.fault(`GET */guides/${first}`, new Reply(200, about as object));
  expect(await b.sync.run()).toEqual(NOTHING);
  expect(await b.sync.status()).toMatchObject({
    lastError: expect.stringContaining('couldn’t read'),
    guides: [{ title: 'Printer', state: 'cloud' }],
  });
  expect(await b.sync.run()).toEqual({ ...NOTHING, pulled: 1 });

  // The same for an upload, which would replace the other guide for everybody.
  b.rename(onB, 'From B');
  const started = { id: second, revisionId: second, key: about.key, upload: {} };
  service.fault('POST /api/v1/sync/guides', new Reply(200, started));
  expect(await b.sync.run()).toEqual(NOTHING);
  expect(await b.sync.run()).toEqual({ ...NOTHING, pushed: 1 });
});

it.each(['pull', 'download'])('never parts a guide from its link when a %s is cut off', async (how) => {
  await editOnA();
  if (how === 'download') b.guides.delete([onB]);
  b.library.db.exec(`
    CREATE TRIGGER kill BEFORE INSERT ON guide_sync BEGIN SELECT RAISE(ABORT, 'killed'); END;`);
  const [id] = service.guides.keys();
  if (how === 'pull') await b.sync.run();
  else await expect(b.sync.download(id!)).rejects.toThrow('killed');
  expect(b.titles()).toEqual(how === 'pull' ? ['Printer'] : []);
});

it('skips a tick while a pass runs or waits, or when it is switched off', async () => {
  service.requests.length = 0;
  await Promise.all([a.sync.history(onA), a.sync.run(), a.tick(), a.tick()]);
  a.auto = false;
  await a.tick();
  expect(service.received(LIST)).toHaveLength(1);
  a.auto = true;
  await a.tick();
  expect(service.received(LIST)).toHaveLength(2);
});
