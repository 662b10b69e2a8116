import { Turns } from '@shared/turns';
import type { PhysicalPoint, PhysicalRect } from '../types';
import { connectX11 } from '../x11/connection';
import { ClickHook } from './hook/clickHook';
import { isOwnProcess } from './processes';
import { elementAt } from './programs/element';
import { findElements } from './programs/findElements';
import { filledPasswordsIn } from './programs/passwords';
import { placedTextsIn } from './programs/placedTexts';
import { boundsOfTexts, mayTellMore, textsIn } from './programs/texts';
import { wakeApplications } from './programs/tree';
import { KnownValues } from './reading/knownValues';
import { Recent } from './reading/recent';
import type { Recognition } from './reading/recognition';
import { LocatedTexts } from './screen/locatedTexts';
import { listMonitors, monitorAt } from './screen/monitors';
import type { Pictures } from './screen/pictures';
import {
  activeWindow,
  coversOver,
  toNativeWindow,
  windowAt,
  windowBehind,
  windowByHandle,
} from './screen/windows';
import { listVoices, synthesizeSpeech } from './speech';
import type { ThreadCalls } from './threadCalls';
import type {
  HookConfig,
  HookEvent,
  NativeElement,
  NativeModule,
  TextBoundsQuery,
  VisibleTextQuery,
} from './types';
import { TypedFields } from './typing/typedFields';
import { within } from './within';

/** Of the texts that only text recognition looks for; those of earlier pictures may still be needed. */
const MOST_OTHERS = 200;

/** Where the texts stand is compared with the picture once the program has told it, also when that came late. */
const COMPARING_MS = 1500;
/** More than most captures have. */
const MOST_PICTURES = 200;

/** The capture module of an X11 desktop. */
export class DesktopCapture implements Required<NativeModule> {
  /** Windows of the application that are in no picture. */
  private readonly hidden = new Set<number>();
  private readonly typedFields = new TypedFields();
  private readonly knownValues = new KnownValues();
  private readonly locatedTexts = new LocatedTexts();
  /** What each picture file shows of the screen. */
  private readonly pictureAreas = new Recent<PhysicalRect>(MOST_PICTURES);
  /** The texts of the window that was read last, until their values are located. */
  private lastShown: string[] = [];
  /** What a program told last: a busy one tells nothing. */
  private told: readonly string[] = [];
  private hook: ClickHook | null = null;
  /** What is asked of a hook that still starts must not be lost. */
  private readonly hookTurns = new Turns();

  constructor(
    private readonly pictures: ThreadCalls<Pictures>,
    private readonly recognition: ThreadCalls<Recognition>,
  ) {}

  readonly findElements = findElements;
  readonly listMonitors = listMonitors;
  readonly monitorFromPoint = monitorAt;
  readonly listVoices = listVoices;
  readonly synthesizeSpeech = synthesizeSpeech;

  /** Connects to what the first click will need, so that it need not wait. */
  async prepare(): Promise<void> {
    wakeApplications(isOwnProcess).catch(() => {});
    await Promise.all([listMonitors(), this.pictures.call('prepare')]);
  }

  protectWindow(window: number): Promise<void> {
    this.hidden.add(window);
    return this.pictures.call('protect', window);
  }

  unprotectWindow(window: number): Promise<void> {
    this.hidden.delete(window);
    return this.pictures.call('unprotect', window);
  }

  /** A new thread for pictures knows nothing of the windows that the one before kept out. */
  protectAgain(): void {
    for (const window of this.hidden) this.pictures.call('protect', window).catch(() => {});
  }

  async cursorPosition(): Promise<PhysicalPoint> {
    const { request, root } = await connectX11();
    const { rootX, rootY } = await request('QueryPointer', root);
    return { x: rootX, y: rootY };
  }

  async windowFromPoint(point: PhysicalPoint) {
    const window = await windowAt(await connectX11(), point);
    return window && toNativeWindow(window);
  }

  /** Overlays do not count: behind them stands the window that was used before. */
  async activeWindow() {
    const connection = await connectX11();
    const active = await activeWindow(connection);
    // While the keyboard goes from one window to another, none is active.
    const inUse = active && !this.hidden.has(active.handle);
    const window = inUse ? active : await windowBehind(connection, this.hidden);
    return window && toNativeWindow(window);
  }

  elementFromPoint(point: PhysicalPoint, timeoutMs: number): Promise<NativeElement | null> {
    const find = async () => {
      const window = await windowAt(await connectX11(), point);
      return window && elementAt(window, point);
    };
    return within(timeoutMs, find(), null);
  }

  captureRect(rect: PhysicalRect) {
    return this.pictures.call('capture', rect);
  }

  captureRectToFile(rect: PhysicalRect, path: string): Promise<void> {
    this.pictureAreas.set(path, rect);
    return this.pictures.call('captureToFile', rect, path);
  }

  /** Takes over from a hook that was not stopped. */
  startClickHook(callback: (event: HookEvent) => void, config: HookConfig): Promise<void> {
    return this.hookTurns.run('hook', async () => {
      await this.endHook(true);
      await this.prepare();
      this.typedFields.clear();
      this.locatedTexts.clear();
      this.told = [];
      const hook = new ClickHook(config, callback, this.pictures, this.typedFields, this.locatedTexts);
      await hook.start();
      this.hook = hook;
    });
  }

  configureClickHook(config: HookConfig): Promise<void> {
    return this.hookTurns.run('hook', async () => this.hook?.configure(config));
  }

  stopClickHook(discard = false): Promise<void> {
    return this.hookTurns.run('hook', () => this.endHook(discard));
  }

  private async endHook(discard: boolean): Promise<void> {
    const { hook } = this;
    this.hook = null;
    await hook?.stop(discard);
  }

  async takeHookFrame(eventId: number, path: string): Promise<void> {
    this.pictureAreas.set(path, await this.pictures.call('take', eventId, path));
  }

  dropHookFrame(eventId: number): Promise<void> {
    return this.pictures.call('drop', eventId);
  }

  async visibleText({ window, timeoutMs, onlyLate = false }: VisibleTextQuery) {
    const asked = await windowByHandle(await connectX11(), window);
    if (onlyLate && !(asked && (await mayTellMore(asked)))) return [];
    const shown = asked ? await within(timeoutMs, textsIn(asked, timeoutMs), []) : [];
    this.lastShown = shown;
    if (shown.length > 0) this.told = shown;
    // What it does not tell any more, or not in time, may stand in the picture all the same.
    return [...shown, ...this.locatedTexts.textsOf(window)];
  }

  async placedTexts(handle: number, controlType: string, timeoutMs: number) {
    const window = await windowByHandle(await connectX11(), handle);
    return window ? within(timeoutMs, placedTextsIn(window, controlType, timeoutMs), []) : [];
  }

  async shownPasswords(handle: number, timeoutMs: number) {
    const window = await windowByHandle(await connectX11(), handle);
    return window ? filledPasswordsIn(window, timeoutMs) : [];
  }

  async findTextBounds(query: TextBoundsQuery) {
    const { texts, others = [], point, eventId, allControls = false, timeoutMs } = query;
    // The newest ones are kept longest.
    this.knownValues.note([...others.slice(0, MOST_OTHERS), ...texts], this.lastShown);
    this.lastShown = [];
    const connection = await connectX11();
    const window = await (query.window === undefined
      ? windowAt(connection, point)
      : windowByHandle(connection, query.window));
    const pictured = (area: PhysicalRect) => this.pictures.call('takenPatch', point, area);
    const covers = async () => (window ? coversOver(connection, window, this.hidden) : []);
    const before = await covers();
    const search = window && boundsOfTexts(window, texts, !allControls, timeoutMs, pictured);
    const found = (search && (await within(timeoutMs + COMPARING_MS, search, null))) ?? [];
    const handle = query.window ?? window?.handle ?? 0;
    const covered = [before, await covers()].flat();
    const seen = await Promise.all(
      texts.map((text, index) =>
        this.locatedTexts.seenIn(handle, text, found[index] ?? [], pictured, covered),
      ),
    );
    const all = texts.map(async (text, index) => {
      const now = seen[index]!;
      const isTold = this.told.some((one) => one.includes(text));
      const typed = eventId === undefined ? [] : this.typedFields.placesOf(eventId, text);
      return [...typed, ...(await this.locatedTexts.placesIn(handle, text, now, pictured, isTold)), ...now];
    });
    const places = await Promise.all(all);
    await this.locatedTexts.note(handle, texts, seen, pictured);
    return places;
  }

  recognizeText(path: string, thorough: boolean) {
    return this.recognition.call('recognize', path, thorough, this.knownValues.all);
  }

  recognizeAgain(path: string) {
    const area = this.pictureAreas.get(path);
    const located = area && { area, texts: this.locatedTexts.all };
    return this.recognition.call('readAgain', path, this.knownValues.all, located);
  }
}
