import { readdirSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Annotation, BlurMark } from '@shared/annotations';
import type { OcrLine } from '@shared/capture';
import type { PhysicalPoint, PhysicalRect } from '@shared/geometry';
import type { StepInput } from '@shared/library';
import { rectContains } from '@shared/rects';
import { defaultSettings } from '@shared/settings';
import sharp from 'sharp';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { GuideRepo } from '../db/guides';
import { StepRepo } from '../db/steps';
import { testLibrary } from '../db/testLibrary';
import { VersionRepo } from '../db/versions';
import { GuideFiles } from '../library/files';
import type { HookEvent, NativeModule } from '../native';
import { GuideMeController } from './controller';

const MONITOR = { x: 0, y: 0, width: 1920, height: 1080 };
const WINDOW = { handle: 3, title: 'Orders', processName: 'shop', bounds: MONITOR };
const SAVE = { x: 1000, y: 450, width: 80, height: 30 };

const OTTER = { text: 'Otter', x: 0, y: 100, width: 50, height: 20 };

const black = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: 'black' } }).png();

/** A black screen whose only white pixel is the corner of the control. */
async function writeScreen(_: unknown, path: string): Promise<void> {
  // It may show anything, and others use the temporary folder too.
  expect(statSync(dirname(path)).mode & 0o77).toBe(0);
  const input = await black(1, 1).negate().toBuffer();
  await black(MONITOR.width, MONITOR.height)
    .composite([{ input, left: SAVE.x, top: SAVE.y }])
    .toFile(path);
}

const clickOn = (name: string): StepInput => ({
  imagePath: 'old.png',
  capture: { element: { name, controlType: 'Button', bounds: { ...SAVE, x: 100, y: 50 } } },
});

function setUp(...inputs: StepInput[]) {
  const { db, dataDir } = testLibrary();
  const guides = new GuideRepo(db);
  const steps = new StepRepo(db);
  const versions = new VersionRepo(db, guides, steps);
  const files = new GuideFiles(join(dataDir, 'guides'));
  const guideId = guides.create({ title: 'Orders' }).id;
  const ids = inputs.map((input) => steps.create(guideId, input).id);
  const desktop = { hook: null as ((event: HookEvent) => void) | null, windows: 0, recording: false };
  const native = {
    findElements: vi.fn(async (name: string) => (name === 'Save' ? [{ bounds: SAVE }] : [])),
    elementFromPoint: vi.fn(async (point: PhysicalPoint) =>
      rectContains({ ...SAVE, width: 300 }, point)
        ? { label: 'Save', controlType: 'Button', bounds: SAVE }
        : null,
    ),
    startClickHook: vi.fn(async (hook: (event: HookEvent) => void) => {
      desktop.hook = hook;
    }),
    stopClickHook() {
      desktop.hook = null;
    },
    takeHookFrame: writeScreen,
    captureRectToFile: vi.fn(writeScreen),
    dropHookFrame: vi.fn(),
    windowFromPoint: async () => WINDOW,
    activeWindow: async () => WINDOW,
    visibleText: async () => ['Mail to ada@example.com'],
    findTextBounds: async () => [[{ x: 1100, y: 500, width: 150, height: 20 }]],
    shownPasswords: async () => [],
    recognizeText: vi.fn(async (_path: string) => ({ width: 800, height: 600, lines: [] as OcrLine[] })),
  };
  const open = vi.fn(async () => {});
  const refreshReady = vi.fn();
  const guideMe = new GuideMeController({
    ...{ guides, steps, versions, files, refreshReady },
    native: () => native as unknown as NativeModule,
    mainWindow: () => null,
    captureActive: () => false,
    recordingActive: () => desktop.recording,
    broadcast() {},
    rescan() {},
    words: async () => [],
    redact: () => defaultSettings.capture.redact,
    createOverlay() {
      desktop.windows++;
      const follow = ({ x, y, width, height }: PhysicalRect) => ({ x, y, width, height });
      return { open, follow, monitor: MONITOR, cutTo() {}, destroy: () => void desktop.windows-- };
    },
  });
  onTestFinished(() => guideMe.stop());
  const click = (point: PhysicalPoint) =>
    desktop.hook!({
      ...point,
      id: 7,
      kind: 'click',
      area: MONITOR,
      window: WINDOW,
      hasFrame: true,
    } as HookEvent);
  const dir = files.ensureDir(guideId);
  return { guideMe, guideId, ids, steps, versions, dir, desktop, native, open, refreshReady, click };
}

afterEach(() => {
  vi.useRealTimers();
});

test('only a click on the found control goes on, once, and not after the person moved on', async () => {
  vi.useFakeTimers();
  const typed = { capture: { ...clickOn('Save').capture, typed: { text: null, secret: true } } };
  const { guideMe, guideId, native, click } = setUp(clickOn('Save'), clickOn('Save'), typed);
  const indexAfter = async (action: () => void) => {
    action();
    await vi.advanceTimersByTimeAsync(1000);
    return guideMe.current().index;
  };
  await guideMe.start(guideId, null);
  await guideMe.settle();
  expect(await indexAfter(() => click({ x: 993, y: 450 }))).toBe(0);
  expect(native.dropHookFrame).toHaveBeenCalledOnce();
  // The words beside a check box are no part of it, but tick it.
  expect(await indexAfter(() => click({ x: SAVE.x + 200, y: SAVE.y + 5 }))).toBe(1);
  expect(await indexAfter(() => guideMe.back())).toBe(0);
  expect(await indexAfter(() => [click({ x: 994, y: 450 }), click(SAVE)])).toBe(1);
  expect(await indexAfter(() => [click(SAVE), guideMe.back()])).toBe(0);
  expect(await indexAfter(() => [guideMe.next(), guideMe.next()])).toBe(2);
  expect(await indexAfter(() => click(SAVE))).toBe(2);
  expect(guideMe.current()).toMatchObject({ status: 'found', target: SAVE });

  // A search that ran out of time is no reason to let go of a control that is still there.
  native.findElements.mockResolvedValue([]);
  await vi.advanceTimersByTimeAsync(600);
  expect(guideMe.current().status).toBe('found');
  native.elementFromPoint.mockResolvedValue({ label: 'Cancel', controlType: 'Button', bounds: SAVE });
  await vi.advanceTimersByTimeAsync(600);
  expect(guideMe.current()).toMatchObject({ status: 'searching', target: null });
});

test("the ring waits for a page's button while the browser has one of that name", async () => {
  vi.useFakeTimers();
  const { element } = clickOn('Close').capture!;
  const inPart = (isInPage?: boolean) => ({ capture: { element: { ...element, isInPage } } });
  const { guideMe, guideId, native } = setUp(inPart(true), inPart(false), inPart());
  const ofTab = { bounds: { ...SAVE, y: 5 }, isInPage: false };
  const ofPage = { bounds: SAVE, isInPage: true };
  const show = async (...found: { bounds: PhysicalRect }[]) => {
    native.findElements.mockResolvedValue(found);
    await vi.advanceTimersByTimeAsync(600);
    return guideMe.current().target;
  };
  await guideMe.start(guideId, null);
  expect(await show(ofTab)).toBeNull();
  expect(await show(ofTab, ofPage)).toEqual(ofPage.bounds);
  guideMe.next();
  expect(await show(ofPage)).toBeNull();
  expect(await show(ofPage, ofTab)).toEqual(ofTab.bounds);
  // Steps that do not tell are found as ever.
  guideMe.next();
  expect(await show(ofTab)).toEqual(ofTab.bounds);
  expect(await show(ofPage)).toEqual(ofPage.bounds);
});

test('choices and links lead to the steps that an export has, Back returns, and a masked name is not searched for', async () => {
  const { guideMe, guideId, ids, steps, native } = setUp(clickOn('Mail ••••••'), {}, {}, {});
  steps.update(ids[1]!, { skipped: true });
  const branches = [ids[3]!, ids[1]!, 'end'].map((target) => ({
    id: target,
    label: 'You see an error',
    target,
  }));
  const description = `<p>Or see <a href="step:${ids[3]}">step 4</a></p>`;
  steps.update(ids[0]!, { description, settings: { branches } });
  const { step, status, total } = await guideMe.start(guideId, ids[1]!);
  expect({ status, total }).toEqual({ status: 'manual', total: 3 });
  expect(native.findElements).not.toHaveBeenCalled();
  expect(step?.text).toBe('Or see step 3');
  expect(step?.choices.map(({ label }) => label)).toEqual([
    'If you see an error → step 3',
    'If you see an error → finish',
  ]);
  guideMe.choose(ids[3]!);
  expect(guideMe.current().index).toBe(2);
  guideMe.back();
  expect(guideMe.current().index).toBe(0);
  guideMe.choose('end');
  expect(guideMe.current()).toMatchObject({ status: 'done', step: null });
});

test('a start that is overtaken, stopped or fails leaves no hook and no window', async () => {
  const { guideMe, guideId, desktop, native, open } = setUp({});
  const expectNothingLeft = () => {
    expect(desktop).toMatchObject({ hook: null, windows: 0 });
    expect(guideMe.current().active).toBe(false);
  };
  await Promise.all([guideMe.start(guideId, null), guideMe.start(guideId, null)]);
  expect(native.startClickHook).toHaveBeenCalledOnce();
  expect(desktop.windows).toBe(1);

  await Promise.all([guideMe.start(guideId, null), guideMe.stop()]);
  expectNothingLeft();

  native.startClickHook.mockImplementationOnce(async (hook) => {
    desktop.hook = hook;
    guideMe.stop();
  });
  await guideMe.start(guideId, null);
  expectNothingLeft();

  open.mockRejectedValueOnce(new Error('No page'));
  await expect(guideMe.start(guideId, null)).rejects.toThrow('No page');
  expectNothingLeft();
});

test('a refresh frames shots like the old ones, lists what it missed, and applies only the chosen', async () => {
  const settings = { sharedFrom: { guideId: 'set', insertId: 'i', stamp: 's' } };
  const reusable = { ...clickOn('Reusable'), settings };
  const box: Annotation = { kind: 'highlight', id: 'h', color: 'red', ...OTTER, x: 160 };
  const byHand = { imagePath: 'old.png', annotations: [box] };
  const run = setUp(clickOn('Save'), byHand, reusable, clickOn('Gone'));
  const { guideMe, guideId, ids, steps, versions, dir } = run;
  await black(800, 600).toFile(join(dir, 'old.png'));
  run.native.recognizeText.mockImplementation(async (path: string) => {
    const x = path.endsWith('old.png') ? 100 : 300;
    return { width: 800, height: 600, lines: [{ text: 'Otter', words: [{ ...OTTER, x }] }] };
  });
  await guideMe.start(guideId, null, 'refresh');
  await guideMe.settle();
  run.click({ x: 1010, y: 460 });
  await expect.poll(() => guideMe.current().index).toBe(1);
  run.native.captureRectToFile.mockRejectedValueOnce(new Error('No screen'));
  await expect(guideMe.capture()).rejects.toThrow('No screen');
  await guideMe.capture();
  guideMe.back();
  await guideMe.capture();
  expect(await guideMe.pending(guideId)).toBeNull();
  guideMe.stop();

  expect(run.refreshReady).toHaveBeenCalledExactlyOnceWith(guideId);
  const { shots, missed } = (await guideMe.pending(guideId))!;
  expect(shots).toMatchObject([
    { width: 800, height: 600, click: { x: 110, y: 60 }, found: true },
    { width: 800, height: 600, click: null, found: false },
  ]);
  expect(missed).toMatchObject([{ number: '4', control: 'Gone' }]);
  // The program told of an address, 100 pixels right of the button and 50 below.
  expect(shots[0]!.picture?.annotations).toMatchObject([
    { kind: 'blur', reason: 'email', x: 198, y: 98, width: 154, height: 24 },
  ]);
  // It stands beside a word that has moved.
  expect(shots[1]!.picture?.annotations).toContainEqual({ ...box, x: 360 });
  const grey = await sharp(join(dir, shots[0]!.file)).extractChannel(0).raw().toBuffer();
  expect(grey.indexOf(255)).toBe(50 * 800 + 100);

  expect(await guideMe.apply(guideId, [ids[0]!])).toBe(1);
  expect(steps.require(ids[0]!).imagePath).toBe(shots[0]!.file);
  expect(readdirSync(dir).sort()).toEqual([shots[0]!.file, 'old.png']);
  expect(versions.list(guideId)).toMatchObject([{ label: 'Before refreshing screenshots' }]);
  await expect(guideMe.apply(guideId, [])).rejects.toThrow('There are no new screenshots to apply');
});

test('keeping the old screenshots leaves no version and no file, also of a shot that was still under way', async () => {
  const { guideMe, guideId, versions, dir } = setUp(clickOn('Save'), clickOn('Save'));
  await guideMe.start(guideId, null, 'refresh');
  await guideMe.capture();
  const late = guideMe.capture();
  guideMe.stop();
  expect(await guideMe.apply(guideId, [])).toBe(0);
  await late;
  expect(guideMe.current()).toMatchObject({ active: false, captured: 0 });
  expect(versions.list(guideId)).toEqual([]);
  expect(readdirSync(dir)).toEqual([]);
});

test('a blur that comes during the walk is on the card too', async () => {
  const { guideMe, guideId, ids, steps } = setUp(clickOn('Save'));
  await guideMe.start(guideId, null);
  const blur: BlurMark = { kind: 'blur', id: 'b', reason: 'email', x: 1, y: 2, width: 30, height: 9 };
  steps.applyScan(ids[0]!, '', [blur]);
  expect(guideMe.current().step?.picture?.annotations).toEqual([blur]);
});

test('a refresh that was stopped before its first screenshot leaves nothing to review', async () => {
  const { guideMe, guideId } = setUp(clickOn('Save'));
  await guideMe.start(guideId, null, 'refresh');
  await guideMe.settle();
  guideMe.stop();
  expect(await guideMe.pending(guideId)).toBeNull();
});

test('a walk during a screen recording leaves the click hook to the recording', async () => {
  const { guideMe, guideId, desktop } = setUp(clickOn('Save'));
  const logClick = () => {};
  Object.assign(desktop, { recording: true, hook: logClick });
  expect(await guideMe.start(guideId, null)).toMatchObject({ active: true, status: 'searching' });
  guideMe.stop();
  expect(desktop.hook).toBe(logClick);
});
