import { setTimeout } from 'node:timers/promises';
import type { Annotation } from '@shared/annotations';
import { checkGuide } from '@shared/health';
import type { Step } from '@shared/records';
import { isScanned } from '@shared/sensitive/readableText';
import { defaultSettings } from '@shared/settings';
import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';
import { beforeEach, expect, test, vi } from 'vitest';
import { eventually } from '../../../test/support/eventually';
import { GuideRepo } from '../db/guides';
import { StepRepo } from '../db/steps';
import { SharedSteps } from '../library/sharedSteps';
import { packageFromDb } from '../transfer/guidePackage';
import { PROPAGATION_DELAY_MS } from './changes';
import { safeName } from './stepPictures';
import { line, picture, type TestService, testService } from './testService';

let service: TestService;
let guideId: string;

const idsOf = (steps: Step[]) => steps.map(({ id }) => id);

beforeEach(async () => {
  service = testService();
  guideId = (await service.api.guides.create({ title: 'Setup' })).id;
  service.changes();
});

const titles = async () => (await service.api.steps.list(guideId)).map((step) => step.title);
const changedAt = async () => (await service.api.guides.get(guideId))!.updatedAt;

test('pictures become steps in their order, behind the given step', async () => {
  const { api, changes, given, filesOf } = service;
  const a = await api.steps.create(guideId, { title: 'A' });
  await api.steps.create(guideId, { title: 'B' });
  changes();
  const added = await api.steps.addImages(guideId, [picture(1), picture(2)], a.id);
  expect(changes()).toBe(1);
  expect((await api.steps.list(guideId)).map((step) => step.id).slice(1, 3)).toEqual(added.map((s) => s.id));
  expect(await titles()).toEqual(['A', '', '', 'B']);
  expect(filesOf(guideId)).toHaveLength(2);

  expect(await api.steps.addImageFiles(guideId, null)).toEqual([]);
  expect(await api.steps.addFromClipboard(guideId, null)).toBeNull();
  expect(changes()).toBe(0);

  // A refused picture leaves the steps before it, and pages learn of them.
  given.picked = [picture(), Buffer.from('not a picture')];
  await expect(api.steps.addImageFiles(guideId, null)).rejects.toThrow('Unsupported image');
  expect(changes()).toBe(1);
  expect(await titles()).toEqual(['A', '', '', 'B', '']);
});

test('a new or restored screenshot is blurred; one that undo brings back is only read, and keeps its marks', async () => {
  const { api, given, screen, scan } = service;
  const [step] = await api.steps.addImages(guideId, [picture(1)], null);
  const { id } = step!;
  screen.text = 'Write to sam@example.com';
  expect(await scan.scan(id, true)).toBe(1);
  expect(await scan.scan(id, true)).toBe(0);
  const shows = (text: string, blurs: number) =>
    eventually(async () => {
      const [{ ocrText, annotations }] = (await api.steps.list(guideId)) as [Step];
      expect({ text: ocrText, blurs: annotations.length }).toEqual({ text, blurs });
    });

  const hidden = '•••••••••••••••';

  await expect(api.steps.replaceImage(id, 'clipboard')).rejects.toThrow('No image on the clipboard');
  expect(await api.steps.replaceImage(id, 'file')).toBeNull();
  await shows(`Write to ${hidden}`, 1);

  given.screenshot = picture(2);
  screen.text = 'Call kim@example.com or lee@example.com';
  const before = await api.steps.snapshot(guideId);
  await api.steps.replaceImage(id, 'screenshot');
  await shows(`Call ${hidden} or ${hidden}`, 2);

  screen.text = 'Write to sam@example.com';
  await api.steps.restoreOriginalImage(id);
  await shows(`Write to ${hidden}`, 1);
  await api.steps.removeImage(id);
  await api.steps.restoreOriginalImage(id);
  await shows(`Write to ${hidden}`, 1);

  await api.steps.replaceImage(id, picture(3));
  expect(scan.queuedIn(guideId)).toBe(0);
  await api.steps.applySnapshot(guideId, before);
  await shows(`Write to ${hidden}`, 1);

  await api.steps.clearBlurs([id]);
  const cleared = await api.steps.snapshot(guideId);
  await api.steps.removeImage(id);
  await api.steps.applySnapshot(guideId, cleared);
  await shows('Write to sam@example.com', 0);
});

test('a picture that an earlier version replaced is scanned when it returns, but no other guide’s with its name', async () => {
  const { api, db, scan, screen } = service;
  const other = await api.steps.create((await api.guides.create()).id, { imagePath: '1.png' });
  const { id } = await api.steps.create(guideId, { imagePath: '1.png' });
  await api.steps.replaceImage(id, picture(1));
  db.prepare("DELETE FROM hidden WHERE step_id = ? AND picture = '1.png'").run(id);
  screen.text = 'Write to sam@example.com';
  await api.steps.restoreOriginalImage(id);
  expect(scan.queuedIn(guideId)).toBe(1);
  await scan.scanned(guideId);
  expect(await api.steps.list(guideId)).toMatchObject([{ annotations: [{ reason: 'email' }] }]);
  expect(await api.steps.list(other.guideId)).toEqual([other]);
});

test('a text is hidden wherever it shows, once, and the guide counts as changed', async () => {
  const { api, screen, changes } = service;
  const steps = await api.steps.addImages(guideId, [picture(1), picture(2)], null);
  const ids = [...steps.map((step) => step.id), 'gone'];
  screen.text = 'Project Falcon and falcon';
  let last = await changedAt();
  const changed = async () => {
    const now = await changedAt();
    const later = now > last;
    last = now;
    return later;
  };
  changes();

  expect(await api.steps.redactText(ids, 'falcon', {})).toEqual({ steps: 2, blurred: 4 });
  expect(await changed()).toBe(true);
  expect(await api.steps.redactText(ids, 'Falcon', { matchCase: true })).toEqual({ steps: 0, blurred: 0 });
  expect(changes()).toBe(1);
  expect(await changed()).toBe(false);

  const [first, second] = await api.steps.list(guideId);
  const marks = first!.annotations.map((mark) => mark.id);
  expect(await api.steps.copyAnnotations(first!.id, marks, [first!.id])).toBe(0);
  expect(await api.steps.copyAnnotations(first!.id, marks.slice(1), [second!.id, second!.id])).toBe(1);
  expect(await changed()).toBe(true);
  expect(new Set((await api.steps.list(guideId)).flatMap((s) => s.annotations.map((m) => m.id))).size).toBe(
    5,
  );

  expect(await api.steps.clearBlurs(ids)).toBe(5);
  expect(await changed()).toBe(true);
  changes();
  expect(await api.steps.clearBlurs(ids)).toBe(0);
  expect(changes()).toBe(0);
});

test.each([
  ['removed', 'a text', 'step'],
  ['replaced', 'sensitive info', 'step'],
  ['removed', 'a text', 'reusable step'],
  ['replaced', 'sensitive info', 'reusable step'],
])('in a %s picture of a step, %s is hidden too, and shows so once the %s has it again', async (...row) => {
  const [how, what, where] = row;
  const { api, screen } = service;
  const [step] = await api.steps.addImages(guideId, [picture(1)], null);
  const set = where === 'step' ? null : await api.shared.create(guideId, [step!.id], 'Sign in');
  const [original] = await api.steps.list(set?.id ?? guideId);
  const change = how === 'removed' ? api.steps.removeImage : api.steps.replaceImage;
  await change(original!.id, picture(2));
  const searched = async () => (await api.steps.list(guideId))[0]!;
  await eventually(async () => expect((await searched()).originalImagePath).toBe(original!.imagePath));
  screen.text = 'sam@example.com';
  const ids = [(await searched()).id];
  const seen = how === 'removed' ? 0 : 1;
  const before = await changedAt();
  const answer = await (what === 'a text' ? api.steps.redactText(ids, 'sam', {}) : api.steps.scan(ids));
  expect(answer.blurred).toBe(seen);
  // Sync tells by it that another computer has to learn of this.
  expect((await changedAt()) > before).toBe(true);
  expect((await api.steps.restoreOriginalImage(original!.id)).annotations).toHaveLength(1);
});

test('personal info that is found in a reusable step is hidden in the guides that use it', async () => {
  const { api, screen } = service;
  const [step] = await api.steps.addImages(guideId, [picture(1)], null);
  const set = await api.shared.create(guideId, [step!.id], 'Sign in');
  const elsewhere = await api.guides.create({ title: 'Elsewhere' });
  await api.shared.insert(set.id, elsewhere.id, null);
  await setTimeout(2 * PROPAGATION_DELAY_MS);
  const [original] = await api.steps.list(set.id);
  screen.text = 'sam@example.com';
  expect((await api.steps.scan([original!.id])).blurred).toBe(1);
  await eventually(async () => expect((await api.steps.list(elsewhere.id))[0]!.annotations).toHaveLength(1));
});

test('a picture that cannot be read keeps no text in others in sight', async () => {
  const { api, screen } = service;
  const steps = await api.steps.addImages(guideId, [picture(1), picture(2)], null);
  const ids = steps.map(({ id }) => id);
  Object.assign(screen, { text: 'Falcon', damaged: steps[0]!.imagePath });
  await expect(api.steps.redactText(ids, 'falcon', {})).rejects.toThrow();
  const [, second] = await api.steps.list(guideId);
  expect(second!.annotations).toHaveLength(1);
  await api.steps.replaceImage(ids[0]!, picture(3));
  expect(await api.steps.redactText(ids, 'falcon', {})).toEqual({ steps: 1, blurred: 1 });
});

test('a text is also hidden in copies that are made while it is looked for, before they can be exported or the application quits', async () => {
  const { api, scan, screen } = service;
  const steps = await api.steps.addImages(guideId, [picture(1), picture(2), picture(3)], null);
  const [first, second, third] = steps.map((step) => step.id) as [string, string, string];
  const earlier = await api.guides.duplicate(guideId);
  screen.text = 'Falcon';
  void api.steps.redactText([first, second], 'falcon', {});
  expect(await api.steps.queuedScans(guideId)).toBe(2);
  const copy = await api.guides.duplicate(guideId);
  const set = await api.shared.create(guideId, [second], 'Sign in');
  await api.steps.duplicate([first, third]);
  await scan.settle();
  expect(await api.steps.queuedScans(guideId)).toBe(0);
  const guides = [guideId, set.id, copy.id, earlier.id];
  const shown = (await Promise.all(guides.map((id) => api.steps.list(id)))).flat();
  const hidden = shown.filter(({ annotations }) => annotations.length > 0).map(({ imagePath }) => imagePath);
  expect(hidden).toEqual([0, 0, 1, 1, 0, 1].map((at) => steps[at]!.imagePath));
});

test('what is hidden in a copy of reusable steps from a file stays hidden when these change', async () => {
  const { api, db, files, screen } = service;
  const steps = await api.steps.addImages(guideId, [picture(1), picture(2)], null);
  const set = await api.shared.create(guideId, [steps[0]!.id, steps[1]!.id], 'Sign in');
  for (const [place, { id, imagePath }] of (await api.steps.list(set.id)).entries()) {
    files.copyFile(set.id, set.id, imagePath!, `${place}.png`);
    db.prepare('UPDATE steps SET image_path = ? WHERE id = ?').run(`${place}.png`, id);
  }
  const first = (await api.steps.list(set.id))[0]!.id;
  // It does not hide as well as what is added.
  const weak = { kind: 'blur', id: 'weak', mode: 'pixelate', reason: 'manual' } as const;
  const annotations = [{ ...weak, x: -9, y: -9, width: 900, height: 900 }];
  await api.steps.setImageEdits(first, { annotations, crop: null });
  const { id: elsewhere } = await api.guides.create({ title: 'Elsewhere' });
  await api.shared.insert(set.id, elsewhere, null);
  screen.text = 'Falcon';
  const [copy] = await api.steps.list(elsewhere);
  await api.steps.redactText([copy!.id], 'falcon', {});
  await api.steps.update(first, { title: 'Renamed' });
  await api.guides.update(set.id, { title: 'Renamed' });
  const shown = () => api.steps.list(elsewhere);
  await eventually(async () => expect((await shown())[0]!.settings.sharedFrom?.stamp).toContain('Renamed'));
  expect((await shown()).map(({ annotations }) => annotations.length)).toEqual([2, 0]);
});

test('what is hidden in a copy of reusable steps is hidden in every guide that uses them, and uncovered in their set', async () => {
  const { api, screen } = service;
  const [step, other] = await api.steps.addImages(guideId, [picture(1), picture(2)], null);
  const set = await api.shared.create(guideId, [step!.id], 'Sign in');
  const elsewhere = await api.guides.create({ title: 'Elsewhere' });
  await api.shared.insert(set.id, elsewhere.id, null);
  const marks = async () => {
    const guides = await Promise.all([set.id, guideId, elsewhere.id].map((id) => api.steps.list(id)));
    return guides.map(([first]) => first!.annotations.length);
  };
  screen.text = 'Falcon of sam@example.com';
  expect(await api.steps.scan([step!.id])).toEqual({ scanned: 1, blurred: 1 });
  expect(await api.steps.redactText([step!.id], 'falcon', {})).toEqual({ steps: 1, blurred: 1 });
  expect(await marks()).toEqual([2, 2, 2]);

  const blur = { kind: 'blur', id: 'b', reason: 'manual', x: 0, y: 90, width: 300, height: 200 } as const;
  await api.steps.setImageEdits(other!.id, { annotations: [blur], crop: null });
  expect(await api.steps.copyAnnotations(other!.id, ['b'], [step!.id])).toBe(0);
  expect(await api.steps.clearBlurs([step!.id])).toBe(0);
  expect(await marks()).toEqual([2, 2, 2]);
  expect(await api.steps.clearBlurs(idsOf(await api.steps.list(set.id)))).toBe(2);
  await eventually(async () => expect(await marks()).toEqual([0, 0, 0]));
});

test('a text that is found only before a screenshot was turned counts as hidden in the turned one', async () => {
  const { api, scan } = service;
  const [step] = await api.steps.addImages(guideId, [picture(1)], null);
  const edits = { annotations: [], crop: null, click: null, capture: null };
  await api.steps.turnImage(step!.id, picture(2), edits, 'rotate-right');
  const found = { x: 0, y: 0, width: 1, height: 1 };
  vi.spyOn(scan, 'areasOf').mockImplementation(async (on) => (on.picture === step!.imagePath ? [found] : []));
  expect(await api.steps.redactText([step!.id], 'Falcon', {})).toEqual({ steps: 1, blurred: 1 });
});

test('a guide leaves the application only with what its reusable steps hide by now', async () => {
  const { api, screen } = service;
  const steps = await api.steps.addImages(guideId, [picture(1), picture(2)], null);
  const set = await api.shared.create(guideId, idsOf(steps), 'Sign in');
  screen.text = 'Falcon';
  const search = api.steps.redactText(idsOf(await api.steps.list(set.id)), 'falcon', {});
  await eventually(async () => expect(await api.steps.queuedScans(guideId)).toBe(0));
  expect((await api.steps.list(guideId)).map(({ annotations }) => annotations.length)).toEqual([1, 1]);
  await search;
});

test('the editor copies nothing while a text is being hidden, and says so at once', async () => {
  const { api, screen } = service;
  const [linked, step] = idsOf(await api.steps.addImages(guideId, [picture(1), picture(2)], null));
  await api.shared.create(guideId, [linked!], 'Sign in');
  const { insertId } = (await api.steps.list(guideId))[0]!.settings.sharedFrom!;
  const elsewhere = await api.guides.create({ title: 'Elsewhere' });
  const commands = [
    async () => api.steps.duplicate([step!]),
    async () => api.steps.importSteps([step!], elsewhere.id, null),
    async () => api.shared.create(guideId, [step!], 'Sign out'),
    async () => api.shared.unlink(guideId, insertId),
  ];
  screen.text = 'Falcon';
  const search = api.steps.redactText([step!], 'falcon', {});
  for (const command of commands) await expect(command()).rejects.toThrow('once the text is hidden');
  await search;
  for (const command of commands) await command();
});

test.each<[string, (setId: string) => Promise<unknown>]>([
  ['its set', async (setId) => service.api.guides.delete([setId])],
  [
    'the folder of its set',
    async (setId) => {
      const { id } = await service.api.folders.create({ title: 'Sets' });
      await service.api.guides.move([setId], id);
      await service.api.folders.delete(id, { deleteGuides: true });
    },
  ],
])('deleting %s leaves ordinary steps, with what is being hidden in other copies', async (_, remove) => {
  const { api, scan, screen } = service;
  const steps = await api.steps.addImages(guideId, [picture(1), picture(2)], null);
  const set = await api.shared.create(guideId, idsOf(steps), 'Sign in');
  const elsewhere = await api.guides.create({ title: 'Elsewhere' });
  const ids = await api.shared.insert(set.id, elsewhere.id, null);
  screen.text = 'Falcon';
  const search = api.steps.redactText(ids, 'falcon', {});
  await remove(set.id);
  await search;
  await scan.settle();
  const copy = await api.steps.list(guideId);
  expect(copy.map(({ annotations }) => annotations.length)).toEqual([1, 1]);
  expect(copy.map(({ settings }) => settings.sharedFrom)).toEqual([null, null]);
});

test.each<[string, (setId: string, searchedId: string) => Promise<unknown>]>([
  ['the searched guide is deleted', async (_, searchedId) => service.api.guides.delete([searchedId])],
  [
    'a step is deleted in their set',
    async (setId) => {
      const [step] = await service.api.steps.list(setId);
      await service.api.steps.trash([step!.id]);
      await service.api.steps.purge([step!.id]);
      await setTimeout(2 * PROPAGATION_DELAY_MS);
    },
  ],
  [
    'their set and then a copy are deleted',
    async (setId) => {
      await service.api.guides.delete([setId]);
      await service.api.steps.trash(idsOf(await service.api.steps.list(guideId)));
    },
  ],
])(
  'what is being hidden in linked steps is hidden wherever these come back, though %s meanwhile',
  async (_, change) => {
    const { api, scan, screen } = service;
    const steps = await api.steps.addImages(guideId, [picture(1), picture(2)], null);
    const set = await api.shared.create(guideId, idsOf(steps), 'Sign in');
    const elsewhere = await api.guides.create({ title: 'Elsewhere' });
    const ids = await api.shared.insert(set.id, elsewhere.id, null);
    const versions = new Map<string, string>();
    for (const id of [guideId, set.id]) versions.set(id, (await api.versions.create(id, '')).id);
    Object.assign(screen, { text: 'Falcon', turns: 10_000 });
    const search = api.steps.redactText(ids, 'falcon', {});
    await change(set.id, elsewhere.id);
    await search;
    await scan.settle();
    for (const [id, version] of versions) {
      if (!(await api.guides.get(id))) continue;
      await scan.scanned(id);
      await api.steps.restore(idsOf(await api.steps.listTrash(id)));
      const shown = async () => (await api.steps.list(id)).map(({ annotations }) => annotations.length);
      expect(new Set(await shown())).toEqual(new Set([1]));
      await api.versions.restore(version);
      expect(await shown()).toEqual([1, 1]);
    }
  },
);

test('linked copies that an earlier version made hide after the next start what another one hides', async () => {
  const { api, db, files, screen } = service;
  const [step] = await api.steps.addImages(guideId, [picture(1)], null);
  const set = await api.shared.create(guideId, [step!.id], 'Sign in');
  const elsewhere = await api.guides.create({ title: 'Elsewhere' });
  await api.shared.insert(set.id, elsewhere.id, null);
  db.exec(`UPDATE steps SET settings = json_remove(settings, '$.sharedFrom.original');
           UPDATE hidden SET copy_of = NULL`);
  new SharedSteps(db, new GuideRepo(db), new StepRepo(db), files).sync();
  screen.text = 'Falcon';
  await api.steps.redactText(idsOf(await api.steps.list(guideId)), 'falcon', {});
  expect((await api.steps.list(elsewhere.id))[0]!.annotations).toHaveLength(1);
});

test('what was uncovered in reusable steps is hidden there again when it is searched for in a copy', async () => {
  const { api, screen } = service;
  const [step] = await api.steps.addImages(guideId, [picture(1)], null);
  const set = await api.shared.create(guideId, [step!.id], 'Sign in');
  const ids = async (id: string) => (await api.steps.list(id)).map((step) => step.id);
  screen.text = 'sam@example.com';
  await api.steps.scan(await ids(guideId));
  await api.steps.clearBlurs(await ids(set.id));
  const shown = async (id: string) => (await api.steps.list(id))[0]!.annotations.length;
  await eventually(async () => expect([await shown(set.id), await shown(guideId)]).toEqual([0, 0]));
  expect(await api.steps.scan(await ids(guideId))).toEqual({ scanned: 1, blurred: 1 });
  await api.guides.update(set.id, { title: 'Renamed' });
  await eventually(async () =>
    expect((await api.steps.list(guideId))[0]!.settings.sharedFrom?.stamp).toContain('Renamed'),
  );
  expect([await shown(set.id), await shown(guideId)]).toEqual([1, 1]);
});

test('linked steps with the same picture are hidden as their set will have them', async () => {
  const { api, screen } = service;
  const steps = await api.steps.addImages(guideId, [picture(1), picture(1)], null);
  const set = await api.shared.create(guideId, [steps[0]!.id, steps[1]!.id], 'Sign in');
  const marks = async (id: string) => (await api.steps.list(id)).map(({ annotations }) => annotations);
  screen.text = 'Falcon';
  const ids = (await api.steps.list(guideId)).map(({ id }) => id);
  expect(await api.steps.redactText(ids, 'falcon', {})).toEqual({ steps: 2, blurred: 2 });
  expect(await marks(guideId)).toEqual(await marks(set.id));
});

async function hasIssue(issue: string, id = guideId): Promise<boolean> {
  const guide = (await service.api.guides.get(id))!;
  const report = checkGuide(guide, await service.api.steps.list(id), defaultSettings.capture.autoTitles);
  return report.issues.some(({ id }) => id === issue);
}

test('the guide check lists a picture that was only read for its blurs until it is scanned', async () => {
  const { api, db, screen } = service;
  screen.text = 'Baker\nada@example.com';
  const [step] = await api.steps.addImages(guideId, [picture(1)], null);
  const blur = (id: string, y: number) =>
    ({ kind: 'blur', id, reason: 'manual', x: 0, y, width: 60, height: 20 }) as const;
  const draw = (...annotations: Annotation[]) =>
    api.steps.setImageEdits(step!.id, { annotations, crop: null });
  const isFound = async () => expect((await api.search.query('example')).steps).not.toEqual([]);
  const isUnscanned = (id?: string) => hasIssue('step-unscanned', id);

  // So does a search for a text.
  await api.steps.redactText([step!.id], 'Nobody', {});
  expect(await hasIssue('step-sensitive')).toBe(true);
  await draw(blur('a', 0));
  await eventually(isFound);
  expect(await isUnscanned()).toBe(true);
  await draw(blur('a', 0), blur('b', 300));
  expect(await isUnscanned()).toBe(true);
  expect(await isUnscanned((await api.guides.duplicate(guideId)).id)).toBe(true);
  const [sent] = sanitizePackage(packageFromDb(db, guideId)).steps;
  expect(isScanned(sent!.ocrText)).toBe(false);
  await isFound();

  expect(await api.steps.scan([step!.id])).toEqual({ scanned: 1, blurred: 1 });
  expect(await isUnscanned()).toBe(false);
});

test('what the guide check finds can be blurred, also of a kind that the settings leave out', async () => {
  const { api, screen } = service;
  screen.text = 'Server 10.20.30.40';
  const [step] = await api.steps.addImages(guideId, [picture(1)], null);
  const found = () => hasIssue('step-sensitive');
  expect(await api.steps.scan([step!.id])).toEqual({ scanned: 1, blurred: 0 });
  expect(await found()).toBe(true);
  expect(await api.steps.scan([step!.id], true)).toEqual({ scanned: 1, blurred: 1 });
  expect(await found()).toBe(false);
});

test('what was read of a picture that was replaced meanwhile is not kept', async () => {
  const { api, screen, scan } = service;
  const [step] = await api.steps.addImages(guideId, [picture(1)], null);
  screen.text = 'old';
  const words = scan.realWords(step!.id);
  await api.steps.replaceImage(step!.id, picture(2));
  screen.text = 'new';
  expect(await words).toEqual([line('new')]);
});

test('purging removes the pictures that nothing uses any more', async () => {
  const { api, filesOf, changes } = service;
  const [step] = await api.steps.addImages(guideId, [picture()], null);
  const [copy] = await api.steps.duplicate([step!.id]);
  await api.steps.trash([step!.id]);
  await api.steps.purge([step!.id]);
  expect(filesOf(guideId)).toHaveLength(1);
  const outside = await api.steps.create(guideId, { imagePath: '../outside.png' });
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  await api.steps.trash([outside.id, copy!]);
  changes();
  await api.steps.purge([outside.id, copy!]);
  expect(filesOf(guideId)).toEqual([]);
  expect([log.mock.calls.length, changes()]).toEqual([1, 1]);
});

test('a picture is saved under the title of its step', async () => {
  const { api, saved } = service;
  const [step] = await api.steps.addImages(guideId, [picture()], null);
  await api.steps.update(step!.id, { title: 'Setup: part 1/2' });
  expect(await api.steps.saveImageAs(step!.id)).toBe(true);
  expect(saved).toEqual(['Setup part 1 2.png']);
  const blank = await api.steps.create(guideId, {});
  expect(() => api.steps.saveImageAs(blank.id)).toThrow('This step has no image');
  expect([' ?? ', 'x'.repeat(99)].map(safeName)).toEqual(['step', 'x'.repeat(80)]);
});
