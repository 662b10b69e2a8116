import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type BlurMark, isBlur } from '@shared/annotations';
import { turnedSize, turnRect, turnStep } from '@shared/annotations/imageTransform';
import { joinLines, UNSCANNED } from '@shared/sensitive/readableText';
import { findTextAreas } from '@shared/sensitive/textAreas';
import { type AppSettings, defaultSettings } from '@shared/settings';
import { allWords } from '@shared/words';
import { beforeEach, expect, test, vi } from 'vitest';
import { eventually } from '../../../test/support/eventually';
import { GuideRepo } from '../db/guides';
import { hiddenOn } from '../db/hidden';
import { SearchIndex } from '../db/search';
import { StepRepo } from '../db/steps';
import { testLibrary } from '../db/testLibrary';
import { GuideFiles } from '../library/files';
import { line } from '../service/testService';
import { type Recognition, ScanService } from '.';

const IMAGE = { width: 1000, height: 500 };
const read = (text: string): Recognition => ({ ...IMAGE, lines: [line(text)] });

let steps: StepRepo;
let guideId: string;
let files: GuideFiles;
let scan: ScanService;
let start: (settings?: AppSettings) => ScanService;
const recognize = vi.fn(async (_path: string, _thorough: boolean) => read(''));
const recognizeAgain = vi.fn(async (_path: string): Promise<Recognition | null> => null);
const changed = vi.fn();

beforeEach(() => {
  const { db, dataDir } = testLibrary();
  guideId = new GuideRepo(db).create({ title: 'Orders' }).id;
  steps = new StepRepo(db);
  files = new GuideFiles(join(dataDir, 'guides'));
  start = (settings = defaultSettings) =>
    new ScanService({
      recognize,
      recognizeAgain,
      steps,
      files,
      pendingFile: join(dataDir, 'pending-scans.json'),
      settings: () => settings,
      changed,
      followSets() {},
    });
  scan = start();
});

let pictures = 0;
const addStep = (annotations: BlurMark[] = []) =>
  steps.create(guideId, { imagePath: `${++pictures}.png`, annotations }).id;
const blurs = (id: string) => steps.require(id).annotations.filter(isBlur);

test('a value is blurred once, however often it is found', async () => {
  const address = 'ada@example.com';
  recognize.mockResolvedValue({ ...read(`Mail ${address}`), extraLines: [line(`Mail ${address}`)] });
  const id = addStep();
  expect(await scan.scan(id, false)).toBe(0);
  expect(steps.require(id)).toMatchObject({ ocrText: `Mail ${address}`, annotations: [] });
  expect(await scan.scan(id, true)).toBe(1);
  expect(await scan.scan(id, true)).toBe(0);
  expect(blurs(id)).toMatchObject([{ reason: 'email', x: 47, y: 0, width: 156, height: 23 }]);

  // A blur that the person drew counts too, unless too much shows beside it.
  const drawn = (share: number): BlurMark => ({
    kind: 'blur',
    id: 'drawn',
    reason: 'manual',
    x: 47,
    y: 0,
    width: 156 * share,
    height: 23,
  });
  expect(await scan.scan(addStep([drawn(0.9)]), true)).toBe(0);
  expect(await scan.scan(addStep([drawn(0.8)]), true)).toBe(1);
});

test('what a capture learns is hidden in its earlier pictures too, but not what was uncovered there', async () => {
  recognize.mockResolvedValue(read('ada@example.com bob@exam'));
  const [first, second] = [addStep(), addStep()];
  for (const id of [first, second]) scan.enqueue(id, true);
  await scan.scanned(guideId);
  steps.setAnnotations(first, []);

  const again = { ...read('ada@example.com bob@exam'), extraLines: [line('bob@example.com', 100)] };
  recognizeAgain.mockResolvedValueOnce(again);
  scan.lookAgain([first, second], []);
  expect(scan.queuedIn(guideId)).toBe(1);
  await scan.scanned(guideId);
  expect([first, second].map((id) => blurs(id).map(({ y }) => y))).toEqual([[97], [0]]);
});

test('text to hide is looked for as thoroughly beside blurs and in a copy as in a capture', async () => {
  recognize.mockImplementation(async (_path, thorough) => ({
    ...IMAGE,
    lines: [line('Mail ada@example.com'), ...(thorough ? [line('Baker')] : [])],
  }));
  const id = addStep();
  await scan.scan(id, true);
  expect((await scan.realWords(id)).map(({ text }) => text)).toEqual(['Mail ada@example.com', 'Baker']);
  const [copy] = steps.duplicate([id]);
  expect((await scan.words(copy!)).map(({ text }) => text)).toContain('Baker');
});

test('text that is hidden in a screenshot is hidden in what was turned from it, where OCR would miss it', async () => {
  const id = addStep();
  const shown = steps.require(id);
  let [picture, size] = [shown.imagePath!, IMAGE];
  let expected: BlurMark = { ...OVER_CARD, reason: 'manual' };
  const hidden = expected;
  for (const turn of ['flip-vertical', 'rotate-right'] as const) {
    const turned = `${turn}.png`;
    steps.refreshImage(id, turned, turnStep(turn, steps.require(id), size), { picture, turn, size });
    expected = { ...expected, ...turnRect(turn, expected, size) };
    [picture, size] = [turned, turnedSize(turn, size)];
  }
  scan.hideOn(hiddenOn(steps.db, id, shown.imagePath!)!, [hidden]);
  expect(blurs(id)).toEqual([expected]);
});

test('text to hide is looked for in every reading, and only the first is kept as the text of the picture', async () => {
  const further = [line('Mail Baker'), line('Invoice for Wilhelmina')];
  recognize.mockResolvedValue({ ...read('Mail Baker'), extraLines: further });
  const id = addStep();
  await scan.scan(id, true);
  expect(findTextAreas(await scan.realWords(id), 'Wilhelmina')).toHaveLength(1);
  expect(findTextAreas(await scan.realWords(id), 'Baker')).toHaveLength(1);
  expect(steps.require(id).ocrText).toBe('Mail Baker');
  expect(allWords(await scan.words(id)).map(({ text }) => text)).toEqual(['Mail', 'Baker']);
});

test('what stands in for a misread value is hidden, but is no text to hide', async () => {
  const standIn = { ...line('10.0.0.1'), isStandIn: true };
  recognize.mockResolvedValue({ ...read('192.168.360.193'), extraLines: [standIn] });
  const id = addStep();
  expect(await scan.scan(id, true, ['ip'])).toBe(1);
  expect(findTextAreas(await scan.realWords(id), '10.0.0.1')).toEqual([]);
});

test('a value of which one reading lacks the last letter is blurred to its end', async () => {
  const address = 'ada@example.com';
  recognize.mockResolvedValue({ ...read(address.slice(0, -1)), extraLines: [line(address)] });
  const id = addStep();
  await scan.scan(id, true);
  const ends = blurs(id).map(({ x, width }) => x + width);
  expect(Math.max(...ends)).toBe(10 * address.length + 3);
});

test('a value is blurred to its end where its program tells a place that lacks the last letter', async () => {
  recognize.mockResolvedValue(read('Card 4111 1111 1111 1111'));
  const told: BlurMark = { kind: 'blur', id: 'told', reason: 'card', x: 48, y: 1, width: 182, height: 20 };
  const id = addStep([told]);
  await scan.scan(id, true);
  expect(Math.max(...blurs(id).map(({ x, width }) => x + width))).toBe(243);
});

test('a blur that only leaves out the room around the text counts, or what its box takes in below', async () => {
  recognize.mockResolvedValue(read('Mail ada@example.com'));
  const blur: BlurMark = { kind: 'blur', id: 'b', reason: 'email', x: 48, y: 3, width: 154, height: 18 };
  expect(await scan.scan(addStep([blur]), true)).toBe(0);
  expect(await scan.scan(addStep([{ ...blur, height: 14 }]), true)).toBe(0);
  expect(await scan.scan(addStep([{ ...blur, height: 8 }]), true)).toBe(1);
  expect(await scan.scan(addStep([{ ...blur, width: 120 }]), true)).toBe(1);
});

test('what was typed is found where recognition misread it', async () => {
  recognize.mockResolvedValue(read('Card 41X1 1111 1111 1111'));
  const typed = [{ text: '4111 1111 1111 1111', kind: 'card' as const }];
  const id = addStep();
  expect(await scan.scan(id, true)).toBe(0);
  scan.enqueue(id, true, typed);
  await eventually(() => expect(blurs(id)).toHaveLength(1));
});

test('scans that quitting cut off go on after the next start, and nothing else is scanned', async () => {
  recognize
    .mockReset()
    .mockReturnValueOnce(new Promise(() => {}))
    .mockResolvedValue(read('Mail ada@example.com'));
  const [waiting, plain, trashed, imported] = ['a', 'b', 'c', 'd'].map(
    (name) => steps.create(guideId, { imagePath: `${name}.png`, capture: { app: 'yad' } }).id,
  ) as [string, string, string, string];
  for (const id of [waiting, plain, trashed]) scan.enqueue(id, id !== plain);
  steps.trash([trashed]);
  await eventually(() => expect(recognize).toHaveBeenCalledTimes(1));
  // Picking words in the image editor reads the picture, but is no scan.
  expect(joinLines(await scan.realWords(waiting))).toBe('Mail ada@example.com');

  const next = start();
  next.resume();
  await eventually(() => expect(next.queuedIn(guideId)).toBe(0));
  expect([waiting, plain].map((id) => blurs(id).length)).toEqual([1, 0]);
  expect([trashed, imported].map((id) => steps.require(id).ocrText !== null)).toEqual([true, false]);
  expect(start().queuedIn(guideId)).toBe(0);
});

test('a guide waits for its own scans, and not for those of others behind them', async () => {
  recognize
    .mockReset()
    .mockResolvedValueOnce(read('Mail ada@example.com'))
    .mockReturnValue(new Promise(() => {}));
  const id = addStep();
  const other = new GuideRepo(steps.db).create().id;
  for (const step of [id, steps.create(other, { imagePath: 'other.png' }).id]) scan.enqueue(step, true);
  await scan.scanned(guideId);
  expect([blurs(id).length, scan.queuedIn(other)]).toEqual([1, 1]);
});

test('one scan hides what it finds in every step with the picture, unless somebody uncovered it there', async () => {
  recognize.mockReset().mockResolvedValue(read('Mail ada@example.com'));
  const told: BlurMark = { kind: 'blur', id: 'told', reason: 'email', x: 47, y: 0, width: 156, height: 23 };
  const id = addStep([told]);
  scan.enqueue(id, true);
  const [copy, trashed, replaced] = [1, 2, 3].flatMap(() => steps.duplicate([id])) as [
    string,
    string,
    string,
  ];
  for (const step of [copy, trashed, replaced]) steps.setAnnotations(step, []);
  const [late] = steps.duplicate([id]) as [string];
  steps.trash([trashed]);
  steps.removeImage(replaced);
  steps.write(late, { annotations: [] });
  expect(scan.queuedIn(guideId)).toBe(3);
  await eventually(() => expect(scan.queuedIn(guideId)).toBe(0));
  steps.restoreOriginalImage(replaced);
  expect([id, copy, trashed, replaced, late].map((step) => blurs(step).length)).toEqual([1, 0, 0, 0, 1]);
  expect(recognize).toHaveBeenCalledTimes(1);
});

test('a failed scan does not hold up the next', async () => {
  const [broken, last] = [addStep(), addStep()];
  recognize.mockReset().mockRejectedValueOnce(new Error('no language')).mockResolvedValue(read('Total'));
  for (const id of [broken, last]) scan.enqueue(id, true);
  await eventually(() => expect(steps.require(last).ocrText).toBe('Total'));
  expect(steps.require(broken).ocrText).toBeNull();
  expect(recognize).toHaveBeenCalledTimes(2);
  recognize.mockRejectedValueOnce(new Error('no language'));
  await expect(scan.scan(broken, true)).rejects.toThrow('The text in a screenshot couldn’t be read.');
});

test('what a blur hides is not kept as text either', async () => {
  recognize.mockReset().mockResolvedValue(read('Mail ada@example.com now'));
  const id = addStep();
  await scan.scan(id, true);
  expect(steps.require(id).ocrText).toBe('Mail ••••••••••••••• now');
  expect((await scan.words(id))[0]!.words.map((word) => word.text)).toEqual(['Mail', '•'.repeat(15), 'now']);

  // It is read again when the person takes the blur away, and known to whoever asks before that.
  const before = blurs(id);
  steps.setAnnotations(id, []);
  scan.followText();
  expect(await scan.words(id)).toEqual([line('Mail ada@example.com now')]);
  await eventually(() => expect(steps.require(id).ocrText).toBe('Mail ada@example.com now'));
  expect(blurs(id)).toEqual([]);

  steps.setAnnotations(id, before);
  expect(steps.require(id).ocrText).toBe('Mail ••••••••••••••• now');
});

test('pages hear when text is unmasked, and a bullet in the picture is no mask', async () => {
  recognize.mockReset().mockResolvedValue(read('• ada@example.com'));
  const id = addStep();
  await scan.scan(id, true);
  steps.setAnnotations(id, []);
  changed.mockClear();
  scan.followText();
  await eventually(() => expect(changed).toHaveBeenCalled());
  expect(steps.require(id).ocrText).toBe('· ada@example.com');
});

test.each([
  ['Code 1234', '•', 'Code ••••'],
  [null, `${UNSCANNED.text}•`, `${UNSCANNED.text}\nCode ••••`],
])('without word boxes, a new blur has the text read anew: %s', async (known, unread, text) => {
  recognize.mockReset().mockRejectedValueOnce(new Error('quitting')).mockResolvedValue(read('Code 1234'));
  const drawn: BlurMark = { kind: 'blur', id: 'b', reason: 'manual', x: 40, y: 0, width: 60, height: 20 };
  const id = addStep();
  steps.write(id, { ocrText: known });
  steps.setAnnotations(id, [drawn]);
  const { updatedAt } = steps.require(id);
  scan.followText();
  expect(steps.require(id).ocrText).toBe(unread);
  await eventually(() => expect(recognize).toHaveBeenCalledTimes(1));

  // What was not read until the application ended is read after the next start, and nothing is blurred anew.
  scan.resume();
  await eventually(() => expect(steps.require(id).ocrText).toBe(text));
  expect(blurs(id)).toEqual([drawn]);
  expect(steps.require(id).updatedAt).toBe(updatedAt);
});

const CARD = 'Card 4111111111111111';
const OVER_CARD: BlurMark = { kind: 'blur', id: 'b', reason: 'card', x: 45, y: 0, width: 200, height: 25 };

/** Steps that show the card, indexed for search once before and once after a change. */
function indexedSteps(count: number): string[] {
  const search = new SearchIndex(steps.db);
  const lines = [line(`${CARD} ${'and more words '.repeat(60).trim()}`)];
  const ids = Array.from({ length: count }, () => addStep());
  for (const id of ids) steps.applyScan(id, joinLines(lines), [], lines);
  search.sync();
  steps.updateMany(ids, { title: 'Pay' });
  search.sync();
  return ids;
}

function fileHoldsCard(): boolean {
  steps.db.pragma('wal_checkpoint(TRUNCATE)');
  // The index leaves out what a word shares with the one before it.
  return readFileSync(steps.db.name).includes('111111111111');
}

test.each([1, 120])('text blurred after it was indexed leaves the library file: %i steps', async (count) => {
  const ids = indexedSteps(count);
  expect(fileHoldsCard()).toBe(true);
  for (const id of ids) steps.setAnnotations(id, [OVER_CARD]);
  scan.followText();
  await new Promise(setImmediate);
  expect(fileHoldsCard()).toBe(false);
  expect(new SearchIndex(steps.db).search('card', count).steps).toHaveLength(count);
});

test('a queued scan counts for its guide until it has ended, and its failure is logged', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  recognize.mockRejectedValueOnce(new Error('No language')).mockResolvedValue(read('ada@example.com'));
  const ids = [addStep(), addStep()];
  for (const id of ids) scan.enqueue(id, true);
  expect([scan.queuedIn(guideId), scan.queuedIn('another')]).toEqual([2, 0]);
  await eventually(() => expect(scan.queuedIn(guideId)).toBe(0));
  expect(ids.map((id) => blurs(id).length)).toEqual([0, 1]);
  expect(logged).toHaveBeenCalledOnce();
  logged.mockRestore();
});

test('a retaken screenshot gets its automatic blurs again with blurring off, or the old ones when the scan fails', async () => {
  const settings = structuredClone(defaultSettings);
  settings.capture.redact.enabled = false;
  settings.capture.redact.kinds.email = false;
  scan = start(settings);
  const dropped: BlurMark = { kind: 'blur', id: 'old', reason: 'email', x: 5, y: 5, width: 90, height: 20 };
  const [plain, redone, failed] = [addStep(), addStep(), addStep()];
  const mail = read('Mail ada@example.com');
  recognize
    .mockResolvedValueOnce(mail)
    .mockResolvedValueOnce(mail)
    .mockRejectedValueOnce(new Error('No OCR'));
  scan.retaken(plain, []);
  scan.retaken(redone, [dropped]);
  scan.retaken(failed, [dropped]);
  await eventually(() => expect(scan.queuedIn(guideId)).toBe(0));
  expect(blurs(plain)).toEqual([]);
  expect(blurs(redone)).toMatchObject([{ reason: 'email', x: 47 }]);
  expect(blurs(failed)).toEqual([dropped]);
});
