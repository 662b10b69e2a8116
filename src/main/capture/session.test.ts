import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isBlur } from '@shared/annotations';
import type { CaptureTarget } from '@shared/capture';
import type { Rect } from '@shared/geometry';
import { defaultSettings } from '@shared/settings';
import { beforeEach, expect, test, vi } from 'vitest';
import { GuideRepo } from '../db/guides';
import { StepRepo } from '../db/steps';
import { testLibrary } from '../db/testLibrary';
import { GuideFiles } from '../library/files';
import type { HookEvent, NativeModule } from '../native';
import { CaptureSession, type SessionUses } from './session';

const MONITOR = { x: 0, y: 0, width: 1000, height: 800 };
const RIGHT_MONITOR = { ...MONITOR, x: 1000 };
const SCREEN: CaptureTarget = { area: 'screen', region: null };
const window = { handle: 7, title: 'Orders', processName: 'shop', bounds: { ...MONITOR, width: 500 } };
const field = (label: string, bounds: Rect, isPassword = false) => ({
  name: '',
  label,
  controlType: 'Edit',
  bounds,
  isPassword,
  processName: 'shop',
  frameworkId: '',
  automationId: '',
});
const CARD = field('Card', { x: 100, y: 100, width: 200, height: 30 });

let lastEvent = 0;
/** A left click on the card field, unless told otherwise. */
const event = (changes: Partial<HookEvent> = {}): HookEvent => ({
  id: ++lastEvent,
  kind: 'click',
  timestamp: 0,
  x: 110,
  y: 110,
  button: 'left',
  area: MONITOR,
  hasFrame: false,
  secret: false,
  element: CARD,
  window,
  ...changes,
});

/** A desktop that the test rules: it delivers the events and answers what the session asks. */
function testDesktop() {
  const frames = new Set<number>();
  const desktop = {
    frames,
    deliver: null as ((event: HookEvent) => void) | null,
    /** What the window shows, and where. */
    texts: {} as Record<string, Rect>,
    passwords: [] as Rect[],
    /** Told of each question for the texts. */
    asked: (_onlyLate: boolean) => {},
    grab: async (_area: Rect, path: string) => writeFileSync(path, 'png'),
  };
  const native: Partial<NativeModule> = {
    monitorFromPoint: ({ x }) => {
      const bounds = x < RIGHT_MONITOR.x ? MONITOR : RIGHT_MONITOR;
      return { id: `at ${bounds.x}`, isPrimary: bounds === MONITOR, bounds, scaleFactor: 1, dpi: 96 };
    },
    cursorPosition: () => ({ x: 110, y: 110 }),
    windowFromPoint: () => window,
    activeWindow: () => ({ ...window, bounds: RIGHT_MONITOR }),
    elementFromPoint: async () => CARD,
    captureRectToFile: (area, path) => desktop.grab(area, path),
    startClickHook(deliver) {
      desktop.deliver = deliver;
    },
    stopClickHook() {
      desktop.deliver = null;
    },
    async takeHookFrame(id, path) {
      frames.delete(id);
      writeFileSync(path, 'frame');
    },
    dropHookFrame(id) {
      frames.delete(id);
    },
    shownPasswords: async () => desktop.passwords,
    visibleText: async ({ onlyLate = false }) => {
      desktop.asked(onlyLate);
      return Object.keys(desktop.texts);
    },
    findTextBounds: async ({ texts }) =>
      texts.map((text) => (desktop.texts[text] ? [desktop.texts[text]] : [])),
  };
  return { desktop, native: native as NativeModule };
}

const testUi = () => ({
  enter: vi.fn<SessionUses['ui']['enter']>((_state, watch) => watch()),
  update: vi.fn<SessionUses['ui']['update']>(),
  exit: vi.fn(),
  barCovers: vi.fn(() => false),
});

const onEnd = vi.fn<SessionUses['onEnd']>();
let guideId: string;
let folder: string;
let steps: StepRepo;
let settings: typeof defaultSettings;
let desktop: ReturnType<typeof testDesktop>['desktop'];
let ui: ReturnType<typeof testUi>;
let session: CaptureSession;

beforeEach(() => {
  const { db, dataDir } = testLibrary();
  guideId = new GuideRepo(db).create({ title: 'Orders' }).id;
  steps = new StepRepo(db);
  settings = structuredClone(defaultSettings);
  ui = testUi();
  const made = testDesktop();
  desktop = made.desktop;
  const files = new GuideFiles(join(dataDir, 'guides'));
  folder = files.dirFor(guideId);
  session = new CaptureSession({
    native: made.native,
    steps,
    files,
    ui,
    settings: () => settings,
    compatGrab: async (_area, path) => writeFileSync(path, 'compat'),
    onStepCaptured() {},
    onEnd,
  });
});

/** Captures these events from start to finish and answers the guide's steps. */
async function captured(events: HookEvent[]) {
  await session.start(guideId, SCREEN);
  for (const one of events) desktop.deliver!(one);
  await session.finish();
  return steps.list(guideId);
}

test('a step keeps whether a page showed its control or the browser', async () => {
  const clicks = [true, false, undefined].map((isInPage) => event({ element: { ...CARD, isInPage } }));
  const made = await captured(clicks);
  expect(made.map(({ capture }) => capture?.element?.isInPage)).toEqual([true, false, undefined]);
});

test('a click is marked by the outline of its control, named or not', async () => {
  const made = await captured([
    event(),
    event({ element: { ...field('', CARD.bounds), controlType: 'Group' } }),
  ]);
  expect(made.map(({ title, annotations: [mark] }) => [title, mark])).toMatchObject([
    ['Click "Card"', { shape: 'outline', x: 96, y: 96 }],
    ['Click here', { shape: 'outline', x: 96, y: 96 }],
  ]);
});

test('a password is hidden in full, however much of the picture its field fills', async () => {
  const element = field('PIN', CARD.bounds, true);
  const [step] = await captured([
    event({ kind: 'type', secret: true, element, area: { x: 110, y: 90, width: 200, height: 60 } }),
  ]);
  const blurs = step!.annotations.filter(isBlur);
  expect(blurs).toMatchObject([{ reason: 'password', x: 0, y: 10, width: 190, height: 30 }]);

  // The person lets the field show it, and goes on.
  const [next] = (await captured([event({ passwords: [CARD.bounds, { ...CARD.bounds, x: 2000 }] })])).slice(
    1,
  );
  expect(next!.annotations.filter(isBlur)).toMatchObject([{ reason: 'password', ...CARD.bounds }]);
});

test('the eye beside a password stays in sight', async () => {
  const textBounds = { ...CARD.bounds, width: 170 };
  const [step] = await captured([event({ element: { ...field('PIN', CARD.bounds, true), textBounds } })]);
  expect(step!.annotations).toMatchObject([
    { kind: 'click-marker', x: 96, width: 208 },
    { reason: 'password', ...textBounds },
  ]);
});

test('a password that the action lets show is hidden in a picture taken after it', async () => {
  desktop.passwords = [CARD.bounds];
  const made = await captured([event(), event({ kind: 'type' }), event({ hasFrame: true })]);
  const blur = { reason: 'password', ...CARD.bounds };
  expect(made.map(({ annotations }) => annotations.filter(isBlur))).toMatchObject([[blur], [blur], []]);
});

test('clicks and typing', async () => {
  const typed = { kind: 'type', typedText: '4111 1111 1111 1111', endKey: 'enter' } as const;
  const region = { x: 300, y: 0, width: 400, height: 400 };
  const made = await captured([
    event({ button: 'right' }),
    event(typed),
    event({ kind: 'type', secret: true, element: field('PIN', CARD.bounds, true) }),
    event({ kind: 'type' }),
    event({ kind: 'type', element: undefined }),
    event({ area: region }),
  ]);
  const marks = made.map(({ annotations }) =>
    annotations.map((mark) => ('reason' in mark ? mark.reason : mark.kind)),
  );
  expect(
    made.map(({ title, click, capture }, index) => [title, click, capture?.typed, marks[index]]),
  ).toEqual([
    ['Right-click "Card"', { x: 110, y: 110 }, undefined, ['click-marker']],
    [
      'Type "•••• 1111" in "Card" and press Enter',
      { x: 110, y: 110 },
      { text: '•••• 1111', secret: false, endKey: 'enter' },
      ['click-marker', 'card'],
    ],
    [
      'Enter your password in "PIN"',
      { x: 110, y: 110 },
      { text: null, secret: true, endKey: null },
      ['click-marker', 'password'],
    ],
    ['Edit "Card"', { x: 110, y: 110 }, { text: null, secret: false, endKey: null }, ['click-marker']],
    ['Edit the text field', null, { text: null, secret: false, endKey: null }, []],
    ['Click "Card"', null, undefined, []],
  ]);
});

test('sensitive text in the window is blurred where it stands, once', async () => {
  const card = '4111 1111 1111 1111';
  desktop.texts = {
    'ada@example.com': { x: -10, y: 300, width: 50, height: 20 },
    [card]: { x: 110, y: 105, width: 90, height: 20 },
  };
  const made = await captured([event({ kind: 'type', typedText: card }), event({ element: undefined })]);
  const blurs = made.map(({ annotations }) =>
    annotations.filter(isBlur).map(({ reason, x, y, width, height }) => [reason, x, y, width, height]),
  );
  const address = ['email', 0, 298, 42, 24];
  expect(blurs).toEqual([
    [['card', ...Object.values(CARD.bounds)], address],
    [['card', 108, 103, 94, 24], address],
  ]);

  settings.capture.redact.enabled = false;
  const [, , plain] = await captured([event({ kind: 'type', typedText: card })]);
  expect(plain).toMatchObject({ title: `Type "${card}" in "Card"`, annotations: [{ kind: 'click-marker' }] });
});

test('names that hold sensitive text are masked', async () => {
  const cell = field('Mail ada@example.com', CARD.bounds);
  const inbox = { ...window, title: 'ada@example.com – Inbox' };
  const [step] = await captured([event({ element: cell, window: inbox })]);
  expect(step!.title).toBe('Click "Mail ••••••••••••"');
  expect(JSON.stringify(step)).not.toContain('example.com');
});

test('what a form sent with its address is kept neither there nor in what is named after it', async () => {
  const address = 'shop.example/pay?card=4111+1111+1111+1111&mail=ada%40example.com';
  const seen = {
    url: `https://${address}`,
    window: { ...window, title: `${address} - Browser` },
    element: field(address, CARD.bounds),
  };
  const made = await captured([event(seen), event({ ...seen, kind: 'type' })]);
  const kept = 'shop.example/pay?card=&mail=';
  const capture = { url: `https://${kept}`, window: `${kept} - Browser`, element: { name: kept } };
  expect(made).toMatchObject([{ capture }, { capture }]);
});

test('a pause drops what is under way and leaves nothing behind', async () => {
  await session.start(guideId, SCREEN);
  let release = () => {};
  const grabbing = new Promise<void>((started) => {
    desktop.grab = async (_area, path) => {
      writeFileSync(path, 'png');
      started();
      await new Promise<void>((resolve) => {
        release = resolve;
      });
      throw new Error('too late to matter');
    };
  });
  desktop.frames.add(lastEvent + 2);
  desktop.deliver!(event());
  desktop.deliver!(event({ hasFrame: true }));
  await grabbing;
  session.pause();
  release();
  await session.finish();
  expect(steps.list(guideId)).toEqual([]);
  expect([readdirSync(folder), [...desktop.frames]]).toEqual([[], []]);
  expect(ui.update.mock.calls.filter(([state]) => state.error)).toEqual([]);
});

test('a second finish waits for the steps of the first', async () => {
  await session.start(guideId, SCREEN);
  desktop.deliver!(event());
  void session.finish();
  await session.finish();
  expect(steps.list(guideId)).toHaveLength(1);
  expect(ui.exit).toHaveBeenCalledTimes(1);
});

test('a failed screenshot is told until the next step', async () => {
  const { grab } = desktop;
  desktop.grab = async () => {
    throw new Error('no display');
  };
  await session.start(guideId, SCREEN);
  await session.captureNow();
  expect(session.current).toMatchObject({ count: 0, error: 'Screenshot failed: no display' });
  desktop.grab = grab;
  await session.captureNow();
  expect(session.current).toMatchObject({ count: 1, error: null, lastStep: { title: 'Click "Card"' } });
  session.undoLast();
  expect(session.current).toMatchObject({ count: 0, lastStep: null });
  expect(steps.list(guideId)).toEqual([]);
});

test('a capture on a full disk ends with the reason why steps are missing', async () => {
  const full = 'Your disk is full. Free some space and try again.';
  const { grab } = desktop;
  desktop.grab = async () => {
    throw new Error('ENOSPC: no space left on device, write');
  };
  await captured([event()]);
  expect(ui.exit).toHaveBeenLastCalledWith(guideId, full);

  desktop.grab = grab;
  const create = vi.spyOn(steps, 'create').mockImplementation(() => {
    throw new Error('database or disk is full');
  });
  await captured([event()]);
  expect(ui.exit).toHaveBeenLastCalledWith(guideId, full);

  create.mockRestore();
  await captured([event()]);
  expect(ui.exit).toHaveBeenLastCalledWith(guideId, null);
});

test('the end of a capture tells all its steps, undone ones too', async () => {
  await session.start(guideId, SCREEN);
  for (const _ of [1, 2]) await session.captureNow();
  const [first, second] = steps.list(guideId);
  session.undoLast();
  await session.finish();
  expect(onEnd).toHaveBeenLastCalledWith([first!.id, second!.id], []);
});

test('a program that was too busy for the last picture is asked once more before a window covers it', async () => {
  const asked = vi.spyOn(desktop, 'asked');
  await captured([event()]);
  expect(asked.mock.calls).toEqual([[false], [true]]);
  expect(asked.mock.invocationCallOrder[1]).toBeLessThan(ui.exit.mock.invocationCallOrder[0]!);
});

test('the button on the control bar takes the monitor of the program in use', async () => {
  const grab = vi.spyOn(desktop, 'grab');
  ui.barCovers.mockReturnValue(true);
  for (const area of ['screen', 'window'] as const) {
    await session.start(guideId, { area, region: null });
    await session.captureNow();
    await session.finish();
  }
  expect(grab.mock.calls.map(([area]) => area)).toEqual([RIGHT_MONITOR, RIGHT_MONITOR]);
});

test('a start that fails or is overtaken leaves no capture running', async () => {
  const region: CaptureTarget = { area: 'region', region: { x: 0, y: 0, width: 0, height: 9 } };
  await expect(session.start(guideId, region)).rejects.toThrow('Choose a region to capture first');

  ui.enter.mockRejectedValueOnce(new Error('no page'));
  await expect(session.start(guideId, SCREEN)).rejects.toThrow('no page');
  expect(session.current.status).toBe('idle');
  expect(ui.exit).toHaveBeenCalledTimes(1);

  ui.enter.mockImplementationOnce(() => session.finish());
  await expect(session.start(guideId, SCREEN)).resolves.toMatchObject({ status: 'idle' });
  expect(desktop.deliver).toBeNull();

  // The windows open while the finish still waits for the last events.
  const starting = session.start(guideId, SCREEN);
  await Promise.all([session.finish(), starting]);
  expect(desktop.deliver).toBeNull();

  await session.start(guideId, SCREEN);
  await expect(session.start(guideId, SCREEN)).rejects.toThrow('A capture is already in progress');
});
