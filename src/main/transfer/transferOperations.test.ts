import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { type Annotation, type BlurMark, isBlur } from '@shared/annotations';
import type { Rect } from '@shared/geometry';
import type { Step } from '@shared/records';
import { covers } from '@shared/rects';
import Database from 'better-sqlite3';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import sharp from 'sharp';
import { beforeEach, describe, expect, test } from 'vitest';
import { FolderRepo } from '../db/folders';
import type { StepRepo } from '../db/steps';
import { testFolder } from '../db/testLibrary';
import { storeImage } from '../library/images';
import { SharedSteps } from '../library/sharedSteps';
import { picture } from '../service/testService';
import { TestTransfer } from './testTransfer';

let transfer: TestTransfer;
beforeEach(() => {
  transfer = new TestTransfer();
});

const NO_TRUST = 'Choose the file with the Import button, or drop it on the window, first.';
const copy = { conflict: 'copy', folderId: null } as const;
const replace = { conflict: 'replace', folderId: null } as const;

/** A guide file of this content, handed over by the person. */
function guideFile(content: { guide?: object; steps: object[] }, images: Record<string, Uint8Array> = {}) {
  const path = join(testFolder(), 'made.dovra');
  const pictures = Object.entries(images).map(([name, bytes]) => [`images/${name}`, bytes]);
  const manifest = strToU8('{"format":"dovra-guide"}');
  const guide = strToU8(JSON.stringify({ guide: { id: 'made', title: 'Made' }, ...content }));
  const entries = { 'manifest.json': manifest, 'guide.json': guide, ...Object.fromEntries(pictures) };
  writeFileSync(path, zipSync(entries));
  return transfer.pick(path);
}

async function importedFrom(path: string, options: Parameters<typeof transfer.api.import>[1] = copy) {
  const { imported, errors } = await transfer.api.import([path], options);
  expect(errors).toEqual([]);
  return imported[0]!.guideId;
}

describe('sharing', () => {
  test('files are named after their guides and replace none', async () => {
    const titles = ['Q3: plan?', 'CON', '...'];
    const ids = titles.map((title) => transfer.guides.create({ title }).id);
    writeFileSync(join(transfer.folder!, 'Q3 plan.dovra'), 'older');
    const paths = await transfer.api.share(ids);
    expect(paths?.map((path) => basename(path))).toEqual(['Q3 plan (2).dovra', '_CON.dovra', 'Guide.dovra']);
    expect(readFileSync(join(transfer.folder!, 'Q3 plan.dovra'), 'utf8')).toBe('older');
  });

  test('pictures of deleted steps stay at home', async () => {
    const { id } = transfer.guides.create({ title: 'Setup' });
    const [shown, deleted] = [1, 2].map((mark) => storeImage(transfer.files, id, picture(mark)));
    transfer.steps.create(id, { imagePath: shown });
    transfer.steps.trash([transfer.steps.create(id, { imagePath: deleted }).id]);
    const [path] = (await transfer.api.share([id]))!;
    const entries = unzipSync(readFileSync(path!));
    expect(Object.keys(entries)).toEqual(['manifest.json', 'guide.json', `images/${shown}`]);
  });

  test('a cancelled choice or a guide that is gone writes nothing', async () => {
    await expect(transfer.api.share(['gone'])).rejects.toThrow('This guide no longer exists');
    const { folder } = transfer;
    transfer.folder = null;
    expect(await transfer.api.share([transfer.guides.create().id])).toBeNull();
    expect(readdirSync(folder!)).toEqual([]);
  });
});

describe('a shared guide', () => {
  let guideId: string;
  let file: string;

  beforeEach(async () => {
    const { guides, steps, files } = transfer;
    guideId = guides.create({ title: 'Setup' }).id;
    const [shot, logo] = [1, 2].map((mark) => storeImage(files, guideId, picture(mark)));
    const first = steps.create(guideId, { title: 'Open', imagePath: shot });
    const mark: Annotation = { kind: 'image', id: 'm', file: logo!, x: 0, y: 0, width: 9, height: 9 };
    steps.create(guideId, {
      title: 'Save',
      parentId: first.id,
      description: `<p>See <a href="step:${first.id}">there</a>, not step:${first.id}</p>`,
      annotations: [mark],
      settings: { branches: [{ id: 'b', label: 'Again', target: first.id }] },
    });
    guides.update(guideId, { description: `<a href="step:${first.id}">Start</a>` });
    guides.setTags([guideId], { add: ['ops'] });
    file = transfer.pick((await transfer.api.share([guideId]))![0]!);
  });

  test('comes in again as a second guide with everything in it', async () => {
    const id = await importedFrom(file);
    expect(id).not.toBe(guideId);
    const guide = transfer.guides.require(id);
    const [open, save] = transfer.steps.list(id);
    expect(guide).toMatchObject({
      title: 'Setup',
      tags: ['ops'],
      description: `<a href="step:${open!.id}">Start</a>`,
      settings: { importedFrom: `dovra:${guideId}` },
    });
    const [original] = transfer.steps.list(guideId);
    expect(save).toMatchObject({
      parentId: open!.id,
      description: `<p>See <a href="step:${open!.id}">there</a>, not step:${original!.id}</p>`,
      settings: { branches: [{ label: 'Again', target: open!.id }] },
    });
    expect(transfer.picturesOf(id)).toEqual(transfer.picturesOf(guideId));
    expect(transfer.changes).toBe(1);
  });

  test('is found again and replaces the guide in its place, which can be brought back', async () => {
    const folder = new FolderRepo(transfer.db).create('Desk').id;
    transfer.guides.move([guideId], folder);
    transfer.guides.update(guideId, { title: 'Changed since' });
    const { candidates } = await transfer.api.inspect([file]);
    expect(candidates).toMatchObject([{ title: 'Setup', stepCount: 2, existingId: guideId }]);

    const { imported } = await transfer.api.import([file], { ...replace, keys: [candidates[0]!.key] });
    expect(imported).toMatchObject([{ guideId, replaced: true }]);
    expect(transfer.guides.list()).toMatchObject([{ title: 'Setup', folderId: folder, stepCount: 2 }]);
    expect(transfer.picturesOf(guideId)).toHaveLength(2);

    const [version] = transfer.versions.list(guideId);
    expect(version?.label).toBe('Before import');
    transfer.versions.restore(version!.id);
    expect(transfer.guides.require(guideId).title).toBe('Changed since');
    expect(transfer.steps.list(guideId).map(({ title }) => title)).toEqual(['Open', 'Save']);
  });

  test.each([true, false])(
    'replaces its original when a colleague sends it back, but not an approval (%s)',
    async (isApproved) => {
      const colleague = new TestTransfer();
      const { imported } = await colleague.api.import([colleague.pick(file)], copy);
      const theirs = imported[0]!.guideId;
      const settingsOf = ({ guides }: TestTransfer, id: string) => guides.require(id).settings;
      const sopOf = (side: TestTransfer, id: string) => settingsOf(side, id).sop;
      const revisions = [{ revision: '1.1', date: '', author: 'Bo', change: 'Corrected' }];
      const corrected = { ...sopOf(colleague, theirs), owner: 'Bo', revision: '1.1', revisions };
      colleague.guides.update(theirs, { title: 'Setup, corrected', settings: { sop: corrected } });
      const back = transfer.pick((await colleague.api.share([theirs]))![0]!);

      const signoff = [
        { role: 'Prepared by', name: '', date: '' },
        { role: 'Approved by', name: 'Ann', date: isApproved ? '2026-03-02' : '' },
      ];
      const at = '2026-03-02T00:00:00.000Z';
      const approved = { action: 'approved', at, by: 'Ann', note: '', revision: '2.0' } as const;
      const approval = { ...settingsOf(transfer, guideId).approval, history: isApproved ? [approved] : [] };
      const sop = { ...sopOf(transfer, guideId), revision: '2.0', signoff };
      transfer.guides.update(guideId, { settings: { approval, sop } });

      expect((await transfer.api.inspect([back])).candidates).toMatchObject([{ existingId: guideId }]);
      expect(await importedFrom(back, replace)).toBe(guideId);
      expect(transfer.guides.list()).toMatchObject([
        {
          title: 'Setup, corrected',
          settings: {
            approval,
            sop: isApproved ? { ...sop, owner: 'Bo' } : corrected,
          },
        },
      ]);
    },
  );

  test('the import that changed last stands for a guide that is not here', async () => {
    const second = await importedFrom(file);
    await importedFrom(file);
    transfer.guides.delete([guideId]);
    transfer.guides.touch(second);
    const { candidates } = await transfer.api.inspect([file]);
    expect(candidates[0]?.existingId).toBe(second);
  });

  test('and a copy of it that was imported never replace each other', async () => {
    const copied = await importedFrom(file);
    transfer.guides.update(copied, { title: 'Copy' });
    const files = (await transfer.api.share([guideId, copied]))!.map((path) => transfer.pick(path));
    const titles = () =>
      transfer.guides
        .list()
        .map(({ title }) => title)
        .sort();
    for (const id of [guideId, copied]) transfer.guides.update(id, { title: 'Spoiled' });
    await transfer.api.import(files, replace);
    expect([guideId, copied].map((id) => transfer.guides.require(id).title)).toEqual(['Setup', 'Copy']);

    // Here, both come from the same guide.
    transfer.guides.delete([guideId, copied]);
    for (let time = 0; time < 2; time++) {
      await transfer.api.import(files, replace);
      expect(titles()).toEqual(['Copy', 'Setup']);
    }
  });
});

describe('what is hidden', () => {
  const blur: BlurMark = { kind: 'blur', id: 'b', reason: 'manual', x: 40, y: 40, width: 160, height: 30 };
  const url = 'https://clinic.example/record?name=Keller';
  const element = {
    name: 'Keller, Anna',
    controlType: 'Hyperlink',
    bounds: { x: 45, y: 45, width: 90, height: 20 },
  };
  let colleague: TestTransfer;
  let guideId: string;
  let clear: string;
  let earlier: string;

  /** Fine stripes stand for print. Answers how much the brightness varies in the area. */
  async function contrast(bytes: Uint8Array, { x: left, y: top, width, height }: Rect): Promise<number> {
    const area = await sharp(bytes).extract({ left, top, width, height }).png().toBuffer();
    return (await sharp(area).stats()).channels[0]!.stdev;
  }

  beforeEach(async () => {
    colleague = new TestTransfer();
    guideId = transfer.guides.create({ title: 'Record' }).id;
    const pixels = Buffer.from(Array.from({ length: 300 * 100 }, (_, at) => (at % 4 < 2 ? 0 : 255)));
    const stripes = await sharp(pixels, { raw: { width: 300, height: 100, channels: 1 } })
      .png()
      .toBuffer();
    clear = storeImage(transfer.files, guideId, stripes);
    earlier = storeImage(transfer.files, guideId, picture(7));
    const shown = { imagePath: clear, capture: { app: 'Clinic', url, element } };
    for (const mode of ['blur', 'pixelate', 'solid'] as const)
      transfer.steps.create(guideId, { ...shown, title: mode, annotations: [{ ...blur, mode }] });
    const capture = { url, element: { ...element, name: 'Print' } };
    transfer.steps.create(guideId, { ...shown, title: 'bare', capture });
    for (const { id } of transfer.steps.list(guideId))
      transfer.steps.write(id, { originalImagePath: earlier });
  });

  /** Shares the guide, and brings it in on the other side. */
  async function send(from: TestTransfer, id: string, to: TestTransfer, options = replace as object) {
    const [path] = (await from.api.share([id]))!;
    const { imported, errors } = await to.api.import([to.pick(path!)], { ...replace, ...options });
    expect(errors).toEqual([]);
    return { id: imported[0]!.guideId, entries: unzipSync(readFileSync(path!)) };
  }

  test('is in no picture, name or address of a shared guide', async () => {
    const { entries, id } = await send(transfer, guideId, colleague);
    const steps = colleague.steps.list(id);
    for (const { title, imagePath, annotations, originalImagePath } of steps.slice(0, 3)) {
      expect(annotations, title).toMatchObject([{ kind: 'blur', x: 40 }]);
      expect(originalImagePath).toBeNull();
      const bytes = entries[`images/${imagePath}`]!;
      expect(await contrast(bytes, blur), title).toBeLessThan(12);
      expect(await contrast(bytes, { ...blur, x: 210, width: 80 }), title).toBeGreaterThan(120);
    }
    expect(Object.keys(entries)).not.toContain(`images/${earlier}`);
    expect(strFromU8(entries['guide.json']!)).not.toContain('Keller');
  });

  test('outside a crop stays here too, as picture and as text', async () => {
    const [, , , bare] = transfer.steps.list(guideId);
    const word = (text: string, x: number) => ({ text, x, y: 10, width: 60, height: 10 });
    const words = [word('Printer', 20), word('Iban', 210)];
    const ocrWords = [{ text: 'Printer Iban', words }];
    transfer.steps.write(bare!.id, { crop: { x: 0, y: 0, width: 200, height: 50 }, ocrWords });
    const { entries, id } = await send(transfer, guideId, colleague);
    const { imagePath, ocrText } = colleague.steps.list(id)[3]!;
    const bytes = entries[`images/${imagePath}`]!;
    expect(await contrast(bytes, { x: 0, y: 0, width: 200, height: 50 })).toBeGreaterThan(120);
    expect(await contrast(bytes, { x: 0, y: 50, width: 300, height: 50 })).toBe(0);
    expect(await contrast(bytes, { x: 200, y: 0, width: 100, height: 100 })).toBe(0);
    expect(ocrText).toBe('Printer ••••');
    await send(colleague, id, transfer);
    expect(transfer.steps.list(guideId)[3]).toMatchObject({ imagePath: clear, ocrText: 'Printer Iban' });
  });

  test('is here as before when a colleague sends the guide back, and stays hidden where the blur went', async () => {
    const before = transfer.steps.list(guideId);
    const files = transfer.picturesOf(guideId);
    const { id } = await send(transfer, guideId, colleague);
    const [first, second] = colleague.steps.list(id);
    colleague.steps.update(first!.id, { title: 'Open the record' });
    await send(colleague, id, transfer);
    const returned = transfer.steps.list(guideId);
    const shown = ({ imagePath, originalImagePath, capture }: Step) => [
      imagePath,
      originalImagePath,
      capture,
    ];
    expect(returned.map(shown)).toEqual(before.map(shown));
    expect(returned[0]!.title).toBe('Open the record');
    expect(transfer.picturesOf(guideId)).toEqual(files);

    colleague.steps.setAnnotations(second!.id, []);
    const more = { ...blur, id: 'more', y: 5 };
    colleague.steps.setAnnotations(first!.id, [{ ...blur, x: 100 }, more]);
    await send(colleague, id, transfer);
    for (const { title, imagePath, annotations } of transfer.steps.list(guideId).slice(0, 2)) {
      expect(imagePath, title).toBe(clear);
      expect(
        annotations.some((mark) => isBlur(mark) && covers(mark, blur)),
        title,
      ).toBe(true);
    }
  });

  test.each([true, false])(
    'since, in a screenshot that a colleague turned, stays so (%s)',
    async (isHiding) => {
      const { id } = await send(transfer, guideId, colleague);
      const bare = transfer.steps.list(guideId)[3]!;
      if (isHiding) transfer.steps.setAnnotations(bare.id, [blur]);
      const edits = { annotations: [], crop: null, click: null, capture: null };
      const turned = storeImage(colleague.files, id, picture(9));
      colleague.steps.refreshImage(colleague.steps.list(id)[3]!.id, turned, edits);
      const [path] = (await colleague.api.share([id]))!;
      const { keptPictures } = await transfer.api.import([transfer.pick(path!)], replace);
      expect(keptPictures).toEqual(isHiding ? ['“bare” in “Record”'] : []);
      const { imagePath, annotations } = transfer.steps.list(guideId)[3]!;
      expect([imagePath === clear, annotations]).toEqual([isHiding, isHiding ? [blur] : []]);
    },
  );

  test('when the guide was shared keeps no new screenshot of a colleague out', async () => {
    const { id } = await send(transfer, guideId, colleague);
    const [hidden] = colleague.steps.list(id);
    colleague.steps.setImage(hidden!.id, storeImage(colleague.files, id, picture(9)));
    const [path] = (await colleague.api.share([id]))!;
    expect(await transfer.api.import([transfer.pick(path!)], replace)).toMatchObject({ keptPictures: [] });
    expect(transfer.steps.list(guideId)[0]).toMatchObject({ annotations: [] });
  });

  test.each([
    ['the picture that was here', null, true],
    ['another part of it', { x: 0, y: 0, width: 300, height: 90 }, false],
  ])('since it was shared stays so when a colleague hid more and sends back %s', async (_, crop, isClear) => {
    const [first] = transfer.steps.list(guideId);
    if (crop) transfer.steps.setImageEdits(first!.id, { annotations: first!.annotations, crop });
    const { id } = await send(transfer, guideId, colleague);
    const since = { ...blur, id: 'since', y: 5 };
    transfer.steps.setAnnotations(first!.id, [...first!.annotations, since]);
    const [theirs] = colleague.steps.list(id);
    const more = { ...blur, id: 'more', y: 75, height: 10 };
    colleague.steps.setImageEdits(theirs!.id, { annotations: [...theirs!.annotations, more], crop: null });
    await send(colleague, id, transfer);
    const [{ imagePath, annotations }] = transfer.steps.list(guideId) as [Step];
    expect(imagePath === clear).toBe(isClear);
    expect(annotations.map(({ id }) => id).sort()).toEqual(['b', 'more', 'since']);
  });
});

test('only files that were handed over are read, and a bad one hides no good one', async () => {
  const good = guideFile({ steps: [] });
  const folder = testFolder();
  const write = (name: string, entries: Record<string, string>) => {
    const path = join(folder, name);
    const packed = Object.entries(entries).map(([entry, text]) => [entry, strToU8(text)]);
    writeFileSync(path, zipSync(Object.fromEntries(packed)));
    return path;
  };
  const broken = [
    [write('strange.dovra', {}), NO_TRUST],
    [transfer.pick(write('other.dovra', { 'data.json': '{}' })), 'This isn’t a Dovra guide file'],
    [
      transfer.pick(write('newer.dovra', { 'manifest.json': '{"format":"dovra-guide","version":2}' })),
      'This guide was saved by a newer Dovra. Update Dovra to open it.',
    ],
    [
      transfer.pick(write('empty.dovra', { 'manifest.json': '{"format":"dovra-guide"}' })),
      'This guide file is damaged',
    ],
    [
      transfer.pick(write('no.FLGG', { 'data.json': '{}' })),
      'This isn’t a Folge guide file (data.json is missing)',
    ],
  ] as const;
  const { candidates, errors } = await transfer.api.inspect([...broken.map(([path]) => path), good, good]);
  expect(errors).toEqual(broken.map(([file, message]) => ({ file, message })));
  expect(candidates).toMatchObject([{ title: 'Made', file: good, source: 'dovra' }]);

  const result = await transfer.api.import([broken[0][0], good], copy);
  expect(result).toMatchObject({ imported: [{ title: 'Made' }], errors: [{ message: NO_TRUST }] });
  await expect(transfer.api.readDocument(join(folder, 'a.pdf'))).rejects.toThrow(NO_TRUST);
});

test('a guide without an id can still be chosen', async () => {
  const path = guideFile({ guide: { title: 'Nameless' }, steps: [] });
  const { candidates } = await transfer.api.inspect([path]);
  const { imported } = await transfer.api.import([path], { ...copy, keys: candidates.map(({ key }) => key) });
  expect(imported).toMatchObject([{ title: 'Nameless' }]);
});

describe('pictures', () => {
  const jpeg = Buffer.from('ffd8ffc0001108000a000a030000000000', 'hex');
  const huge = Buffer.from(picture());
  huge.writeUInt32BE(20_000, 16);

  test.each<[string, Uint8Array, RegExp | null]>([
    ['shot.png', picture(), /^shot\.png$/],
    ['shot.JPEG', jpeg, /^shot\.JPEG$/],
    ['CON.png', picture(), /^[\da-f-]{36}\.png$/],
    ['wrong.png', jpeg, /^[\da-f-]{36}\.jpg$/],
    ['huge.png', huge, null],
    ['text.png', strToU8('text'), null],
  ])('%s', async (name, bytes, stored) => {
    const id = await importedFrom(guideFile({ steps: [{ imagePath: name }] }, { [name]: bytes }));
    const [step] = transfer.steps.list(id);
    if (stored) expect(step?.imagePath).toMatch(stored);
    else expect(step?.imagePath).toBeNull();
    expect(transfer.picturesOf(id)).toEqual(step?.imagePath ? [step.imagePath] : []);
  });

  test('one that is there already is never changed: a version may show it', async () => {
    const [first, second] = [1, 2].map((mark) =>
      guideFile({ steps: [{ imagePath: '1.png' }] }, { '1.png': picture(mark) }),
    );
    const id = await importedFrom(first!);
    expect(await importedFrom(second!, replace)).toBe(id);
    const [step] = transfer.steps.list(id);
    expect(step?.imagePath).not.toBe('1.png');
    const bytes = (name: string) => readFileSync(transfer.files.pathFor(id, name));
    expect(bytes('1.png')).toEqual(Buffer.from(picture(1)));
    expect(bytes(step!.imagePath!)).toEqual(Buffer.from(picture(2)));
  });

  test('names that differ only in case stay apart', async () => {
    const images = { 'a.png': picture(1), 'A.png': picture(2) };
    const id = await importedFrom(
      guideFile({ steps: [{ imagePath: 'a.png' }, { imagePath: 'A.png' }] }, images),
    );
    const names = transfer.steps.list(id).map(({ imagePath }) => imagePath!.toLowerCase());
    expect(new Set(names).size).toBe(2);
  });
});

test('steps come in by their order, deleted ones as deleted', async () => {
  const steps = [
    { id: 'A', title: 'A', orderIndex: 10 },
    { id: 'B', title: 'B', orderIndex: 5 },
    { id: 'C', title: 'C', orderIndex: 5, deletedAt: '2024-01-02T03:04:05.000Z' },
  ];
  const id = await importedFrom(guideFile({ steps }));
  const stored = transfer.steps.listAll(id).map(({ title, orderIndex }) => [title, orderIndex]);
  expect(stored).toEqual([
    ['B', 0],
    ['C', 1],
    ['A', 2],
  ]);
  expect(transfer.steps.listTrash(id).map(({ title }) => title)).toEqual(['C']);
});

test('a guide that is replaced again has its deleted steps once', async () => {
  const createdAt = '2024-01-01T00:00:00.000Z';
  const steps = [{ title: 'Live' }, { title: 'Gone', createdAt, deletedAt: '2024-01-02T03:04:05.000Z' }];
  const file = guideFile({ steps });
  const id = await importedFrom(file);
  transfer.steps.trash([transfer.steps.create(id, { title: 'Deleted here' }).id]);
  await importedFrom(file, replace);
  expect(transfer.steps.listTrash(id).map(({ title }) => title)).toEqual(['Deleted here', 'Gone']);
});

test('steps stay linked only to reusable steps that are here', async () => {
  const [set, other] = [1, 2].map(() => transfer.guides.create().id) as [string, string];
  transfer.guides.update(set, { settings: { reusable: true } });
  const link = (guideId: string) => ({ settings: { sharedFrom: { guideId, insertId: 'i', stamp: 's' } } });
  const id = await importedFrom(guideFile({ steps: [link(set), link(other), link('gone')] }));
  const links = transfer.steps.list(id).map(({ settings }) => settings.sharedFrom?.guideId);
  expect(links).toEqual([set, undefined, undefined]);
});

test.each<[string, boolean, (steps: StepRepo, wash: string, dry: string) => unknown]>([
  ['adds a step', true, (steps, wash) => steps.create(steps.guideOf([wash]), { title: 'More', after: wash })],
  ['changes a reusable one', false, (steps, wash) => steps.update(wash, { description: '<p>Twice</p>' })],
  ['draws on a reusable one', false, (steps, wash) => steps.setAnnotations(wash, [])],
  ['deletes a reusable one', false, (steps, _, dry) => steps.trash([dry])],
])('a guide that a colleague %s in follows its reusable steps: %s', async (_, isLinked, change) => {
  const { db, guides, steps, files } = transfer;
  const id = guides.create({ title: 'Ward' }).id;
  const imagePath = storeImage(files, id, picture());
  const blur: Annotation = { kind: 'blur', id: 'b', x: 0, y: 0, width: 2, height: 2, reason: 'manual' };
  const ring: Annotation = { kind: 'highlight', id: 'r', color: 'red', x: 0, y: 0, width: 9, height: 9 };
  const [wash, dry] = ['Wash', 'Dry'].map(
    (title) => steps.create(id, { title, imagePath, annotations: [blur, ring] }).id,
  ) as [string, string];
  steps.update(dry, { description: `<p>After <a href="step:${wash}">step 1</a></p>` });
  new SharedSteps(db, guides, steps, files).create(id, [wash, dry], 'Hygiene');
  const colleague = new TestTransfer();
  const [sent] = (await transfer.api.share([id]))!;
  const { imported } = await colleague.api.import([colleague.pick(sent!)], copy);
  const theirs = imported[0]!.guideId;
  const [first, second] = colleague.steps.list(theirs);
  change(colleague.steps, first!.id, second!.id);
  const [back] = (await colleague.api.share([theirs]))!;
  await importedFrom(transfer.pick(back!), replace);
  const linked = steps.list(id).filter(({ settings }) => settings.sharedFrom);
  expect(linked.map(({ title }) => title)).toEqual(isLinked ? ['Wash', 'Dry'] : []);
});

test('guides find the reusable steps that are opened with them', async () => {
  const sharedFrom = { guideId: 'set', insertId: 'i', stamp: 's' };
  const using = guideFile({ steps: [{ settings: { sharedFrom } }] });
  const set = guideFile({ guide: { id: 'set', settings: { reusable: true } }, steps: [{}] });
  const { imported } = await transfer.api.import([using, set], copy);
  const [first, second] = imported.map(({ guideId }) => guideId);
  expect(transfer.steps.list(second!)[0]!.settings.sharedFrom?.guideId).toBe(first);
});

test('guides go into folders like their own, of which only missing ones are made', async () => {
  const folders = new FolderRepo(transfer.db);
  const sales = folders.create('Sales').id;
  folders.create('emea', sales);
  const path = guideFile({ guide: { folderPath: ['Sales', 'EMEA'] }, steps: [] });
  const ids = [await importedFrom(path, { ...copy, folderId: 'keep' })];
  ids.push(await importedFrom(path, { ...copy, folderId: 'keep' }));
  const [first, second] = ids.map((id) => folders.require(transfer.guides.require(id).folderId!));
  expect(first).toMatchObject({ title: 'EMEA', parentId: sales });
  expect(second?.id).toBe(first?.id);
});

test('an import that fails leaves nothing behind', async () => {
  const path = guideFile({ steps: [{ imagePath: '1.png' }] }, { '1.png': picture() });
  const result = await transfer.api.import([path], { ...copy, folderId: 'gone' });
  expect(result).toMatchObject({
    imported: [],
    errors: [{ title: 'Made', message: 'The chosen folder no longer exists' }],
  });
  expect(transfer.guides.list()).toEqual([]);
  expect(readdirSync(transfer.pictures)).toEqual([]);
  expect(transfer.changes).toBe(0);
});

describe('Folge', () => {
  test('a file comes in with its screenshots', async () => {
    const data = {
      guide: { id: 'f', title: 'From Folge' },
      steps: [{ title: 'Click', path: 'C:\\shots\\1.png', interaction: { x: 1, y: 1 } }],
    };
    const path = join(testFolder(), 'guide.flgg');
    writeFileSync(
      path,
      zipSync({ 'data.json': strToU8(JSON.stringify(data)), 'screenshots/1.png': picture() }),
    );
    const id = await importedFrom(transfer.pick(path));
    expect(transfer.guides.require(id)).toMatchObject({ title: 'From Folge', tags: ['folge'] });
    const [step] = transfer.steps.list(id);
    expect(step).toMatchObject({ title: 'Click', click: { x: 1, y: 1 } });
    expect(transfer.picturesOf(id)).toEqual([step?.imagePath]);
  });

  test('without its library there is nothing to import', async () => {
    expect(await transfer.api.findFolge()).toBeNull();
    expect(await transfer.api.importFolge(copy)).toMatchObject({ imported: [], errors: [] });
  });

  test('its library is read while Folge has it open, folders and all', async () => {
    const { folgeFolder } = transfer;
    mkdirSync(join(folgeFolder, 'data'));
    mkdirSync(join(folgeFolder, 'screenshots/g1'), { recursive: true });
    writeFileSync(join(folgeFolder, 'screenshots/g1/1.png'), picture());
    const folge = new Database(join(folgeFolder, 'data/app.db'));
    folge.pragma('journal_mode = WAL');
    folge.exec(`
      CREATE TABLE folders (id, title, parentId);
      INSERT INTO folders VALUES ('a', 'Sales', NULL), ('b', 'EMEA', 'a');
      CREATE TABLE foldersGuides (guideId, folderId);
      INSERT INTO foldersGuides VALUES ('g1', 'b');
      CREATE TABLE guides (id, sourceGuideId, title, description, isFavorited, settings, createdAt, updatedAt);
      INSERT INTO guides (id, title, updatedAt) VALUES ('g1', 'Old', 1000), ('../g2', 'New', 2000);
      CREATE TABLE steps (id, guideId, parentId, orderId, title, description, status, hidden, path, settings,
        interaction, cropped_data, objects, markedToDelete, createdAt, updatedAt);
      INSERT INTO steps (id, guideId, orderId, title, path, interaction) VALUES
        ('s2', 'g1', 2, 'Second', NULL, NULL), ('s1', 'g1', 1, 'First', '1.png', '{"x":1,"y":0}'),
        ('s3', '../g2', 1, 'Outside', 'app.db', NULL);
    `);

    const library = await transfer.api.findFolge();
    expect(library?.candidates).toMatchObject([
      { key: 'folge#../g2', title: 'New', folderPath: [] },
      { key: 'folge#g1', title: 'Old', folderPath: ['Sales', 'EMEA'], stepCount: 2 },
    ]);
    const options = { ...copy, folderId: 'keep', keys: ['folge#g1'] };
    const { imported } = await transfer.api.importFolge(options);
    const [first, second] = transfer.steps.list(imported[0]!.guideId);
    expect([first, second]).toMatchObject([
      { title: 'First', imagePath: '1.png', click: { x: 1, y: 0 } },
      { title: 'Second', imagePath: null },
    ]);

    // The screenshot of the second guide cannot be read now, and its reader ends there.
    const screenshot = join(transfer.folgeFolder, 'screenshots/g1/1.png');
    rmSync(screenshot);
    mkdirSync(screenshot);
    expect(await transfer.api.importFolge(copy)).toMatchObject({
      imported: [{ title: 'New' }],
      errors: [{ title: 'Folge', message: expect.stringContaining('Folge’s library couldn’t be read') }],
    });
    expect(transfer.changes).toBe(2);

    folge.exec('DROP TABLE folders');
    folge.close();
    await expect(transfer.api.findFolge()).rejects.toThrow('Folge’s library couldn’t be read (no such table');
  });
});

test('documents are read whole, and nothing else', async () => {
  const folder = testFolder();
  const [video, notes] = ['a.MP4', 'notes.txt'].map((name) => transfer.pick(join(folder, name)));
  writeFileSync(video!, 'frames');
  expect(Buffer.from(await transfer.api.readDocument(video!)).toString()).toBe('frames');
  await expect(transfer.api.readDocument(notes!)).rejects.toThrow(
    'Only Word (.docx), PDF and video files can be turned into guides',
  );
});
