import type { SensitiveKind } from '@shared/sensitive';
import type { PhysicalPoint, PhysicalRect } from '../types';

/** What the capture module reports and how it is asked. All points and rectangles are physical pixels. */

export interface NativeMonitor {
  id: string;
  isPrimary: boolean;
  bounds: PhysicalRect;
  /** 1 = 100 %. */
  scaleFactor: number;
  dpi: number;
}

export interface NativeWindow {
  /** The number that also stands in the ids of capture sources. */
  handle: number;
  title: string;
  processName: string;
  bounds: PhysicalRect;
}

export interface NativeElement {
  name: string;
  /** The name, or what else tells a person which control it is. */
  label: string;
  controlType: string;
  /** Empty for a container without a name, such as the pane around icons that its program does not tell. */
  bounds: PhysicalRect;
  /** Without the arrow or the eye that a page draws beside the text of a field. */
  textBounds?: PhysicalRect;
  isPassword: boolean;
  /** In a browser: whether it belongs to the page, not to the browser's own toolbars. Missing where that is not known. */
  isInPage?: boolean;
  processName: string;
  frameworkId: string;
  automationId: string;
}

export interface ShownElement extends NativeElement {
  /** For a menu, the one it belongs to. */
  window: NativeWindow;
}

export interface PlacedText {
  text: string;
  bounds: PhysicalRect;
}

/** Where somebody met a control before. */
export interface ProgramQuery {
  processName: string;
  /** Browsers stand in for each other. */
  isBrowser: boolean;
}

export interface HookConfig {
  enabled: boolean;
  trigger: 'click' | 'click-with-key' | 'click-unless-key' | 'hotkey-only';
  triggerKey: 'Ctrl' | 'Alt' | 'Shift';
  rightClicks: boolean;
  area: 'monitor' | 'window' | 'region';
  region?: PhysicalRect;
  captureOutsideRegion: boolean;
  /** Keep the picture of the moment the button went down. */
  preCapture: boolean;
  ignoreOwnProcess: boolean;
  /** How long an event may wait for the control's name; 0 asks for none. */
  elementTimeoutMs: number;
  captureTyping: boolean;
  /** Leave out of typed text what already stood in the field. */
  excludeExistingText?: boolean;
  /** Sensitive texts around the pointer whose places are noted before a press can move them. */
  hiddenKinds?: readonly SensitiveKind[];
}

export interface HookEvent {
  id: number;
  kind: 'click' | 'type';
  /** Milliseconds since 1970. */
  timestamp: number;
  x: number;
  y: number;
  button: 'left' | 'right';
  /** What a screenshot of this event shows. */
  area: PhysicalRect;
  /** A picture waits for `takeHookFrame` or `dropHookFrame`. */
  hasFrame: boolean;
  element?: NativeElement;
  window?: NativeWindow;
  url?: string;
  typedText?: string;
  /** Typed into a password field; its text is never read. */
  secret: boolean;
  endKey?: 'enter' | 'tab';
  /** Where the window had filled fields for passwords. */
  passwords?: PhysicalRect[];
}

interface NativePicture {
  width: number;
  height: number;
  png: Uint8Array;
}

/** In pixels of the recognised picture. */
export interface RecognizedWord {
  text: string;
  x: number;
  y: number;
  width: number;
  height: number;
  /** Where each of its letters begins; missing where that is not known. */
  letters?: number[];
}

export interface RecognizedLine {
  text: string;
  words: RecognizedWord[];
  /** Whether the text is only another value of the same kind as the misread one that stands there. */
  isStandIn?: boolean;
}

export interface OcrResult {
  lines: RecognizedLine[];
  /** Further readings of the same picture, good for finding what the first one misread. */
  extraLines?: RecognizedLine[];
  width: number;
  height: number;
}

export interface NativeVoice {
  id: string;
  name: string;
  language?: string;
}

export interface VisibleTextQuery {
  window: number;
  point: PhysicalPoint;
  timeoutMs: number;
  /** Answer none unless the window that was asked last had no time to tell its texts and their places. */
  onlyLate?: boolean;
}

export interface TextBoundsQuery {
  texts: string[];
  /** Sensitive texts of the same window that only text recognition shall look for. */
  others?: string[];
  window?: number;
  point: PhysicalPoint;
  /** Answer where the texts stood when this event's picture was taken. */
  eventId?: number;
  /** Search every control of the window, not only its input fields. */
  allControls?: boolean;
  timeoutMs: number;
}

type Awaitable<T> = T | Promise<T>;

/** Await every answer: an add-on may answer some calls at once, the desktop layer answers all of them later. */
export interface NativeModule {
  listMonitors(): Awaitable<NativeMonitor[]>;
  /** The monitor that holds the point, else the nearest one. */
  monitorFromPoint(point: PhysicalPoint): Awaitable<NativeMonitor>;
  cursorPosition(): Awaitable<PhysicalPoint>;
  windowFromPoint(point: PhysicalPoint): Awaitable<NativeWindow | null>;
  activeWindow(): Awaitable<NativeWindow | null>;
  elementFromPoint(point: PhysicalPoint, timeoutMs: number): Promise<NativeElement | null>;
  captureRect(rect: PhysicalRect): Promise<NativePicture>;
  captureRectToFile(rect: PhysicalRect, path: string): Promise<void>;
  /** One hook at a time; fails when it cannot start. Events arrive in the order of the actions. */
  startClickHook(callback: (event: HookEvent) => void, config: HookConfig): Awaitable<void>;
  configureClickHook(config: HookConfig): Awaitable<void>;
  /** With `true` nothing more is delivered; otherwise this completes after the last event under way. */
  stopClickHook(discard?: boolean): Awaitable<void>;
  /** Writes the kept picture as a PNG file. Each one must be taken or dropped. */
  takeHookFrame(eventId: number, path: string): Promise<void>;
  dropHookFrame(eventId: number): Awaitable<void>;
  /**
   * Controls on the screen with this label, the topmost window's first: those of the program where it has a window, else
   * of all.
   */
  findElements(
    name: string,
    controlType: string,
    limit: number,
    timeoutMs: number,
    program?: ProgramQuery,
  ): Promise<ShownElement[]>;
  /** The texts that a window shows and its controls of this type, in reading order; none when it takes too long. */
  placedTexts(window: number, controlType: string, timeoutMs: number): Promise<PlacedText[]>;
  /** The texts that a window shows, without those in password fields. */
  visibleText?(query: VisibleTextQuery): Promise<string[]>;
  /** For each text the rectangles it covers on the screen. */
  findTextBounds?(query: TextBoundsQuery): Promise<PhysicalRect[][]>;
  /** Where a window has filled fields for passwords. They may show dots or letters. */
  shownPasswords?(window: number, timeoutMs: number): Promise<PhysicalRect[]>;
  recognizeText(path: string, thorough: boolean): Promise<OcrResult>;
  /** For a picture that was read lately, without new OCR; null unless sensitive values became known since. */
  recognizeAgain?(path: string): Promise<OcrResult | null>;
  listVoices(): Promise<NativeVoice[]>;
  /** WAV bytes. An empty voice id is the default voice, rate 1 the normal speed. */
  synthesizeSpeech(text: string, voiceId: string, rate: number): Promise<Uint8Array>;
}
