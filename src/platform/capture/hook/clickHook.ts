// Watches clicks and typing in all programs.
import { setTimeout } from 'node:timers/promises';
import { Turns } from '@shared/turns';
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { connectX11 } from '../../x11/connection';
import { watchRootProperty } from '../../x11/rootEvents';
import { isOwnProcess } from '../processes';
import { type FoundElement, findElementAt } from '../programs/element';
import { filledAt, latestPasswords, lookForPasswords } from '../programs/passwords';
import { webAddressOf } from '../programs/webAddress';
import { centerOf, difference, holds } from '../rects';
import { isNewThere, patchAround } from '../screen/controlFace';
import type { LocatedTexts } from '../screen/locatedTexts';
import { monitorAt } from '../screen/monitors';
import type { Pictures } from '../screen/pictures';
import { activeWindow, type DesktopWindow, toNativeWindow } from '../screen/windows';
import type { ThreadCalls } from '../threadCalls';
import type { HookConfig, HookEvent, NativeElement } from '../types';
import type { EndKey } from '../typing/entry';
import type { TypedFields } from '../typing/typedFields';
import { Typing } from '../typing/typing';
import { within } from '../within';
import { hookArea } from './hookArea';
import { HELD, type InputEvent, watchInput } from './input';
import { LookAhead, type Sight } from './lookAhead';
import { PressedWindow } from './pressedWindow';
import { noteTextsAround } from './textsAround';

/** Other buttons are the middle one and the wheel. */
const BUTTONS = new Map<number, HookEvent['button']>([
  [1, 'left'],
  [3, 'right'],
]);
const MIDDLE = 2;
const WHEEL = [4, 5, 6, 7];
const DRAIN_MS = 15;
/** What is found this soon after the press was there before a page could answer it. */
const UNCHANGED_MS = 25;
/** How long the last events may still look for names once the hook is stopped. */
const FINISH_MS = 250;
/** Looking before the press holds up no event, so a slow answer is worth waiting for. */
const LOOK_AHEAD_MS = 1500;

/** What the screen showed when a button or key went down. */
interface Moment {
  /** Of the event that tells about it, too. */
  id: number;
  timestamp: number;
  monitor: PhysicalRect;
  hasFrame: boolean;
}

let lastId = 0;

/** A web page may hide the caption of a field while the list below it is open. */
function namedAsClicked(field: NativeElement, clicked?: NativeElement): NativeElement {
  if (!clicked?.label) return field;
  const isSame = clicked.controlType === field.controlType && difference(clicked.bounds, field.bounds) === 0;
  return isSame ? { ...field, name: clicked.name, label: clicked.label } : field;
}

/** For calls whose failure shows elsewhere: that of a picture is told to whoever takes it. */
const unawaited = (call: Promise<unknown>) => void call.catch(() => {});

/** Watches clicks and typing in other programs and tells about them in the order in which they happened. */
export class ClickHook {
  /** Each event waits for those before it; looking for names goes on side by side. */
  private readonly turns = new Turns();
  private discarded = false;
  private lastClick: PhysicalPoint | null = null;
  /** What was clicked since the last entry. */
  private clicked: Promise<HookEvent | null> | null = null;
  private releasedAt = 0;
  private typedAt = 0;
  private unwatchInput = () => {};
  private unwatchWindows = () => {};
  private readonly pressedWindow = new PressedWindow();
  private readonly lookAhead: LookAhead;
  private hurry = () => {};
  private readonly hurried = new Promise<undefined>((resolve) => {
    this.hurry = () => resolve(undefined);
  });
  private readonly typing = new Typing(
    async () => activeWindow(await connectX11()).catch(() => null),
    (endKey) => this.endTyping(endKey),
  );

  constructor(
    private config: HookConfig,
    private readonly callback: (event: HookEvent) => void,
    private readonly pictures: ThreadCalls<Pictures>,
    private readonly typedFields: TypedFields,
    locatedTexts: LocatedTexts,
  ) {
    this.lookAhead = new LookAhead(Math.max(config.elementTimeoutMs, LOOK_AHEAD_MS), async (...place) => {
      const { hiddenKinds = [] } = this.config;
      if (hiddenKinds.length > 0) await noteTextsAround(...place, hiddenKinds, locatedTexts);
    });
  }

  /** Rejects when the desktop does not let its input be watched. */
  async start(): Promise<void> {
    this.unwatchInput = await watchInput((event) => this.onInput(event));
    this.watchTyping();
    const unwatch = connectX11().then((connection) =>
      Promise.all([
        watchRootProperty(connection, '_NET_ACTIVE_WINDOW', () => unawaited(this.typing.changeWindow())),
        this.pressedWindow.watch(),
      ]),
    );
    this.unwatchWindows = () => unawaited(unwatch.then((stops) => stops.map((stop) => stop())));
    unawaited(unwatch);
    // A picture shows what passwords could be read before the click, also where no names are asked for.
    const { elementTimeoutMs, preCapture } = this.config;
    if (elementTimeoutMs > 0 || preCapture) void this.lookAhead.watch();
  }

  configure(config: HookConfig): void {
    const { captureTyping } = this.config;
    this.config = config;
    if (config.captureTyping === captureTyping) return;
    if (config.captureTyping) this.watchTyping();
    else this.typing.stop();
  }

  /** Completes when the last event has been delivered; with `discard` there is none. */
  async stop(discard: boolean): Promise<void> {
    // Input reaches the hook a moment after it happened.
    if (!discard) await setTimeout(DRAIN_MS);
    this.lookAhead.stop();
    this.unwatchWindows();
    this.unwatchInput();
    if (discard) this.discarded = true;
    else if (this.typing.inProgress) this.endTyping();
    void setTimeout(discard ? 0 : FINISH_MS).then(this.hurry);
    await this.turns.run('events', async () => {});
    this.typing.stop();
  }

  private watchTyping(): void {
    // Without an accessibility bus entries still come, only without their texts.
    if (this.config.captureTyping) this.typing.watch().catch(() => {});
  }

  private onInput(event: InputEvent): void {
    if (event.kind === 'key') this.keyDown(event);
    else if (WHEEL.includes(event.code)) unawaited(this.typing.scroll());
    else if (event.kind === 'press') this.mouseDown(event);
    else this.mouseUp();
  }

  private mouseDown(event: InputEvent): void {
    const point = { x: event.x, y: event.y };
    const button = BUTTONS.get(event.code);
    // A click in the field only moves the caret, but a menu or a button there is a step of its own.
    const isInText = this.typing.isInText(point);
    const movesCaret = button === 'left' && isInText && !this.lookAhead.isOnButton(point);
    const pastes = event.code === MIDDLE && isInText && this.wantsTyping();
    if (this.typing.inProgress && !movesCaret && !pastes) this.endTyping();
    if (pastes) this.typing.paste();
    else this.typing.click();
    this.lastClick = point;
    const ahead = this.lookAhead.at(point);
    this.lookAhead.forget();
    if (!button || !this.wantsClick(event, button)) return;
    const looked = this.look(point);
    this.clicked = this.report(looked, this.click(point, button, looked, ahead));
  }

  private mouseUp(): void {
    this.releasedAt = Date.now();
    this.lookAhead.forget();
  }

  private keyDown(event: InputEvent): void {
    this.typedAt = Date.now();
    const endKey = this.wantsTyping() ? this.typing.key(event) : null;
    if (endKey) this.endTyping(endKey);
  }

  private wantsTyping(): boolean {
    const { enabled, trigger, captureTyping } = this.config;
    return enabled && captureTyping && trigger !== 'hotkey-only';
  }

  private wantsClick({ state }: InputEvent, button: HookEvent['button']): boolean {
    const { enabled, trigger, triggerKey, rightClicks } = this.config;
    if (!enabled || trigger === 'hotkey-only' || (button === 'right' && !rightClicks)) return false;
    if (trigger === 'click') return true;
    const key = { Ctrl: HELD.ctrl, Alt: HELD.alt, Shift: HELD.shift }[triggerKey];
    return (state & key) > 0 === (trigger === 'click-with-key');
  }

  /** Must be called right when the action happens, before the program in use can answer it. */
  private async look(point: PhysicalPoint): Promise<Moment> {
    const id = ++lastId;
    const timestamp = Date.now();
    const { preCapture, area, region, elementTimeoutMs } = this.config;
    const monitor = (await monitorAt(point)).bounds;
    const seen = area === 'region' && region ? region : monitor;
    // A frozen program could not tell its control's name in time.
    if (preCapture) unawaited(this.pictures.call('look', id, seen, elementTimeoutMs === 0));
    return { id, timestamp, monitor, hasFrame: preCapture };
  }

  private async click(
    point: PhysicalPoint,
    button: HookEvent['button'],
    looked: Promise<Moment>,
    ahead: Promise<Sight | null>,
  ): Promise<HookEvent | null> {
    const { config } = this;
    const passwordsIn = this.passwordsNow();
    // One limit for all questions, as a program that hangs answers none of them.
    const until = Date.now() + config.elementTimeoutMs;
    const [moment, patch, pressed, seen] = await Promise.all([
      looked,
      patchAround(point).catch(() => null),
      this.pressedWindow.at(point, Date.now()).catch(() => null),
      this.inTime(until, () => ahead),
    ]);
    const window = seen?.window ?? pressed;
    const event = this.begin(config, point, moment, window);
    if (!event) return null;
    const [found, url] = seen?.found
      ? [seen.found, seen.url]
      : await Promise.all([
          this.inTime(until, () => window && findElementAt(window, point)),
          this.inTime(until, () => window && webAddressOf(window)),
        ]);
    // A program answers one question after the other, and what was clicked may soon be gone.
    const passwords = passwordsIn(until, window);
    const known = found === 'gone' ? null : found;
    // A context menu covers what it was opened on.
    const isLate = known && button !== 'right' && this.mayHaveChanged(known, moment.timestamp);
    const isAnother =
      isLate && patch && (await isNewThere(known.element, point, patch, window).catch(() => false));
    const element = isAnother ? undefined : known?.element;
    return { ...event, kind: 'click', button, secret: false, element, url, passwords: await passwords };
  }

  /** Whether a control was found only after the click could take effect: on a page at once, else with the release. */
  private mayHaveChanged({ foundAt, answersPress }: FoundElement, pressedAt: number): boolean {
    if (answersPress) return foundAt > pressedAt + UNCHANGED_MS;
    return this.releasedAt >= pressedAt && foundAt > this.releasedAt;
  }

  private endTyping(endKey?: EndKey): void {
    const { config, lastClick, clicked } = this;
    this.clicked = null;
    const { bounds } = this.typing;
    const passwordsIn = this.passwordsNow();
    const place = bounds ? centerOf(bounds) : lastClick;
    const looked = this.look(place ?? { x: 0, y: 0 });
    const ended = this.typing.end(endKey, config.excludeExistingText ?? false);
    const typed = async (): Promise<HookEvent | null> => {
      const [moment, entry] = await Promise.all([looked, ended]);
      if (!entry) return null;
      const { field, window, address, ...rest } = entry;
      const area = field?.element.bounds ?? window.bounds;
      const point = lastClick && holds(area, lastClick) ? lastClick : centerOf(area);
      const event = this.begin(config, point, moment, window);
      if (!event) return null;
      if (field?.text) this.typedFields.note(event.id, field.text, area);
      const until = Date.now() + config.elementTimeoutMs;
      const [url, passwords] = await Promise.all([
        this.inTime(until, () => address),
        passwordsIn(until, window),
      ]);
      const element = field?.element && namedAsClicked(field.element, (await clicked)?.element);
      return { ...event, kind: 'type', button: 'left', ...rest, element, url, passwords };
    };
    this.report(looked, typed());
  }

  /** What all events have; null for an action that is not to be told. */
  private begin(config: HookConfig, point: PhysicalPoint, moment: Moment, window: DesktopWindow | null) {
    if (config.ignoreOwnProcess && window && isOwnProcess(window.pid)) return null;
    const area = hookArea(config, point, moment.monitor, window);
    if (!area) return null;
    const { id, timestamp, hasFrame } = moment;
    if (hasFrame) unawaited(this.pictures.call('keep', id, area, point));
    return { id, timestamp, ...point, area, hasFrame, window: window ? toNativeWindow(window) : undefined };
  }

  /** Finds the fields for passwords that a picture of this moment shows. */
  private passwordsNow() {
    const { typedAt } = this;
    const before = latestPasswords();
    return async (until: number, window: DesktopWindow | null): Promise<PhysicalRect[]> => {
      const after = await this.inTime(until, () => window && lookForPasswords(window));
      return window ? filledAt(before, after ?? null, window, typedAt) : [];
    };
  }

  /** What a lookup finds until then. */
  private async inTime<T>(until: number, lookup: () => Promise<T> | null): Promise<T | undefined> {
    const ms = until - Date.now();
    if (ms <= 0) return undefined;
    const found = lookup()?.catch(() => undefined);
    return Promise.race([found && within(ms, found, undefined), this.hurried]);
  }

  private report(looked: Promise<Moment>, event: Promise<HookEvent | null>): Promise<HookEvent | null> {
    const ready = event.catch((error) => {
      console.error('A click could not be captured:', error);
      return null;
    });
    const delivered = this.turns.run('events', async () => {
      const told = await ready;
      if (told && !this.discarded) this.callback(told);
      else unawaited(looked.then(({ id }) => this.pictures.call('drop', id)));
    });
    unawaited(delivered);
    return ready;
  }
}
