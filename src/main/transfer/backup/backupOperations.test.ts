import { copyFileSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ServedApi } from '@shared/api';
import { beforeEach, expect, test } from 'vitest';
import { eventually } from '../../../../test/support/eventually';
import { ChosenFiles } from '../../allowLists';
import { DB_FILE, type Db, openDatabase } from '../../db/database';
import { GuideRepo } from '../../db/guides';
import { hiddenIn } from '../../db/hidden';
import { StepRepo } from '../../db/steps';
import { testFolder, testLibrary, writeOldLibrary } from '../../db/testLibrary';
import { VersionRepo } from '../../db/versions';
import { GuideFiles } from '../../library/files';
import { storeImage } from '../../library/images';
import { ScanService } from '../../scan';
import { PENDING_SCANS } from '../../scan/pendingScans';
import { line, picture } from '../../service/testService';
import { SettingsStore } from '../../settings';
import type { TransferIo } from '../transferIo';
import { writeBackup } from './backupFile';
import { backupOperations } from './backupOperations';
import { BackupService } from './backupService';

const copy = { folderId: null, conflict: 'copy' } as const;

let db: Db;
let dataDir: string;
let files: GuideFiles;
let guides: GuideRepo;
let steps: StepRepo;
let picked: ChosenFiles;
let scan: ScanService;
let api: ServedApi['backups'];
/** What the person chooses, and what followed. */
let folder: string | null;
let events: string[];

beforeEach(() => {
  ({ db, dataDir } = testLibrary());
  files = new GuideFiles(join(dataDir, 'guides'));
  guides = new GuideRepo(db);
  steps = new StepRepo(db);
  picked = new ChosenFiles();
  events = [];
  const userData = testFolder();
  const settings = new SettingsStore(join(userData, 'settings.json'));
  const preferences = () => settings.get().backup;
  scan = new ScanService({
    recognize: async () => ({ width: 1000, height: 500, lines: [line('Mail ada@example.com')] }),
    steps,
    files,
    pendingFile: join(dataDir, PENDING_SCANS),
    settings: () => settings.get(),
    changed() {},
    followSets() {},
  });
  api = backupOperations({
    db,
    files,
    versions: new VersionRepo(db, guides, steps),
    settings,
    backups: new BackupService({ dataDir, userData, settings: preferences, version: '1' }),
    pickedFiles: picked,
    scan,
    changed: () => events.push('library'),
    restored: () => events.push('restored'),
    settingsChanged: (next) => events.push(next.backup.folder),
    io: {
      chooseFolder: async () => folder,
      restart: () => events.push('restart'),
    } as Partial<TransferIo> as TransferIo,
  });
});

test('chosen guides come back with their pictures', async () => {
  const [kept, lost] = ['Kept', 'Lost'].map((title) => {
    const { id } = guides.create({ title });
    steps.create(id, { title: 'Look', imagePath: storeImage(files, id, picture()) });
    return id;
  });
  const { path } = await api.create();
  guides.delete([lost!]);
  files.removeGuide(lost!);

  const { candidates } = await api.inspect(path);
  expect(candidates).toMatchObject([
    { title: 'Lost', stepCount: 1, source: 'backup', existingId: null },
    { title: 'Kept', stepCount: 1, source: 'backup', existingId: kept },
  ]);
  const { imported } = await api.restoreGuides(path, { ...copy, keys: [candidates[0]!.key] });
  expect(imported).toMatchObject([{ title: 'Lost', replaced: false }]);
  const [step] = steps.list(imported[0]!.guideId);
  expect(step).toMatchObject({ title: 'Look', imagePath: expect.any(String) });
  expect(guides.list()).toHaveLength(2);
  expect(events).toEqual(['library', 'restored']);
});

test('guides come back linked to the reusable steps that come back with them', async () => {
  const [set, using] = ['Set', 'Using'].map((title) => guides.create({ title }).id) as [string, string];
  guides.update(set, { settings: { reusable: true } });
  const sharedFrom = { guideId: set, insertId: 'i', stamp: 's' };
  steps.update(steps.create(using, {}).id, { settings: { sharedFrom } });
  const { path } = await api.create();
  guides.delete([set, using]);
  const { imported } = await api.restoreGuides(path, copy);
  const [first, second] = imported.map(({ guideId }) => guideId);
  expect(steps.list(second!)[0]!.settings.sharedFrom?.guideId).toBe(first);
});

test('a screenshot that was backed up before its scan shows no secrets once it is back', async () => {
  const { id } = guides.create({ title: 'Captured' });
  const captured = steps.create(id, { imagePath: storeImage(files, id, picture()) });
  scan.enqueue(captured.id, true);
  const { path } = await api.create();
  const blurs = (guideId: string) => steps.list(guideId)[0]!.annotations;
  await eventually(() => expect(blurs(id)).toHaveLength(1));

  const { imported } = await api.restoreGuides(path, copy);
  await eventually(() => expect(blurs(imported[0]!.guideId)).toMatchObject([{ reason: 'email' }]));
});

test('a guide comes back knowing that a deleted step hid something', async () => {
  const { id } = guides.create({ title: 'Captured' });
  const blur = { kind: 'blur', id: 'a', reason: 'manual', x: 0, y: 0, width: 1, height: 1 } as const;
  const hiding = steps.create(id, { imagePath: storeImage(files, id, picture()), annotations: [blur] });
  steps.trash([hiding.id]);
  steps.purge([hiding.id]);
  const { path } = await api.create();
  guides.delete([id]);
  await api.restoreGuides(path, copy);
  expect(hiddenIn(steps.db, id)).toMatchObject([{ blurs: [blur] }]);
});

test('a guide comes back without a picture that is damaged, which is reported', async () => {
  const { id } = guides.create({ title: 'Printer' });
  for (const mark of [0, 1])
    steps.create(id, { title: `Step ${mark}`, imagePath: storeImage(files, id, picture(mark)) });
  const { path } = await api.create();
  const bytes = readFileSync(path);
  bytes[bytes.indexOf(picture())] = 0;
  writeFileSync(path, bytes);
  const { imported, ...problems } = await api.restoreGuides(path, copy);
  expect(problems).toEqual({ errors: [], keptPictures: [], lostPictures: ['“Step 0” in “Printer”'] });
  const [without, sound] = steps.list(imported[0]!.guideId);
  expect([without?.imagePath, sound?.imagePath]).toEqual([null, expect.any(String)]);

  // The guide here still has it.
  expect(await api.restoreGuides(path, { ...copy, conflict: 'replace' })).toMatchObject({ lostPictures: [] });
  expect(steps.list(id)[0]?.imagePath).toEqual(expect.any(String));
});

test.each(['deleted', 'spoilt'])(
  'the document information of a guide that was %s comes back whole',
  async (what) => {
    const { id } = guides.create({ title: 'Procedure' });
    const at = '2026-03-02T00:00:00.000Z';
    const approved = { action: 'approved', at, by: 'Ann', note: '', revision: '2.0' } as const;
    const { sop, approval } = guides.require(id).settings;
    const signed = {
      ...sop,
      revision: '2.0',
      approver: 'Ann',
      revisions: [{ revision: '2.0', date: '2 March', author: 'Bo', change: 'New valve' }],
      signoff: [{ role: 'Approved by', name: 'Ann', date: '2 March' }],
    };
    guides.update(id, {
      settings: { sop: signed, approval: { ...approval, status: 'approved', history: [approved] } },
    });
    const { path } = await api.create();
    if (what === 'deleted') guides.delete([id]);
    else guides.update(id, { settings: { sop: { ...signed, revisions: [] } } });

    const { imported } = await api.restoreGuides(path, { ...copy, conflict: 'replace' });
    expect(guides.require(imported[0]!.guideId).settings).toMatchObject({
      sop: signed,
      approval: { status: what === 'deleted' ? 'draft' : 'approved', history: [approved] },
    });
  },
);

test('a backup of an earlier version gives its guides', async () => {
  const earlier = testFolder();
  writeOldLibrary(join(earlier, DB_FILE), 6);
  const old = openDatabase(join(earlier, DB_FILE));
  old.exec(`INSERT INTO guides (id, title, created_at, updated_at) VALUES ('g', 'Early', '', '')`);
  const path = join(earlier, 'old.dovra-backup');
  const source = { dataDir: earlier, userData: earlier, version: '0' };
  await writeBackup(path, source, { createdAt: '', auto: false });
  old.close();
  picked.allow(path);
  expect((await api.restoreGuides(path, copy)).imported).toMatchObject([{ title: 'Early' }]);
});

test('only backups that were handed over or are listed are read', async () => {
  const { path } = await api.create();
  const elsewhere = join(testFolder(), 'a.dovra-backup');
  copyFileSync(path, elsewhere);
  const refuses = async (backup: string, reason: string) => {
    await expect(api.inspect(backup)).rejects.toThrow(reason);
    await expect(api.restoreGuides(backup, copy)).rejects.toThrow(reason);
    await expect(api.restoreLibrary(backup)).rejects.toThrow(reason);
  };
  await refuses(elsewhere, 'Choose the file with the Import button, or drop it on the window, first.');
  picked.allow(elsewhere);
  expect(await api.inspect(elsewhere)).toEqual({ candidates: [], errors: [] });

  rmSync(elsewhere);
  await refuses(elsewhere, 'That backup no longer exists');
  expect(events).toEqual([]);
  await api.restoreLibrary(path);
  expect(events).toEqual(['restart']);
  // The page that listed it is still open.
  rmSync(path);
  await refuses(path, 'That backup no longer exists');
});

test('the backup folder is chosen, but never inside what a restore replaces', async () => {
  folder = null;
  expect(await api.chooseFolder()).toBeNull();
  folder = join(dataDir, 'guides');
  await expect(api.chooseFolder()).rejects.toThrow('Choose a folder outside Dovra’s data folder');
  folder = testFolder();
  expect(await api.chooseFolder()).toBe(folder);
  expect(events).toEqual([folder]);
  expect((await api.status()).folder).toBe(folder);
});
