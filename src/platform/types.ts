/**
 * What the desktop layer offers the core. Names and meanings follow what desktop shells have in common,
 * cut down to what Dovra uses. Nothing outside this folder knows which browser, window system or desktop
 * service stands behind it.
 */

interface In<Space extends string> {
  readonly space?: Space;
}
interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}
/** Device-independent pixels. */
export type DipRect = Box & In<'dip'>;
export type DipPoint = { x: number; y: number } & In<'dip'>;
/** Physical screen pixels. */
export type PhysicalRect = Box & In<'physical'>;
export type PhysicalPoint = { x: number; y: number } & In<'physical'>;

export interface CancellableEvent {
  readonly defaultPrevented: boolean;
  preventDefault(): void;
}

export type PathName = 'userData' | 'appData' | 'documents' | 'resources' | 'app';

export interface AppEvents {
  /** Another start handed over its arguments and the folder it ran in. */
  'second-instance': [args: string[], workingDirectory: string];
  activate: [hasVisibleWindows: boolean];
  'window-all-closed': [];
  'before-quit': [event: CancellableEvent];
  /** A quit that had passed `before-quit` was refused by a window that would not close. */
  'quit-cancelled': [];
  'will-quit': [];
  'web-contents-created': [contents: WebContents];
  /** The page engine ended again and again and is not started any more: no window has a page now. */
  'engine-lost': [];
}

export interface App {
  readonly isPackaged: boolean;
  getVersion(): string;
  getPath(name: PathName): string;
  /** Only before the lock is taken. */
  setPath(name: 'userData', path: string): void;
  /** The arguments the person gave, without the runtime's own. */
  readonly args: string[];
  requestSingleInstanceLock(): boolean;
  /** The page engine is on its way: what the core does from now on costs the person no time. */
  whenLaunched(): Promise<void>;
  whenReady(): Promise<void>;
  quit(): void;
  /** Ends at once, without the quit events. */
  exit(code?: number): void;
  /** Starts the application again once this run has ended. */
  relaunch(args?: string[]): void;
  setLoginItem(open: boolean, args: string[]): void;
  /** Versions of the page engine, the script runtime and the layer, for diagnostics. */
  versions(): Record<string, string>;
  on<E extends keyof AppEvents>(event: E, listener: (...args: AppEvents[E]) => void): () => void;
}

export interface PagePreferences {
  /** A script file that runs in its own scope before any page script. */
  preload?: string;
  spellcheck?: boolean;
  /** False for documents that are only printed. */
  javascript?: boolean;
}

export interface WindowOptions {
  x?: number;
  y?: number;
  width?: number;
  height?: number;
  minWidth?: number;
  minHeight?: number;
  /** Until the page has a title of its own. */
  title?: string;
  /** "#rrggbb", where the page has no colour of its own. */
  backgroundColor?: string;
  icon?: string;
  show?: boolean;
  frame?: boolean;
  resizable?: boolean;
  focusable?: boolean;
  skipTaskbar?: boolean;
  alwaysOnTop?: boolean;
  /** The window stands exactly where it is put, over panels too: the window manager has no say. */
  enableLargerThanScreen?: boolean;
  /** The window is left out of every grab of the capture module. */
  contentProtection?: boolean;
  page?: PagePreferences;
}

export interface WindowBackdrop {
  /** The part of the window that is not darkened. */
  hole: DipRect;
  opacity: number;
}

export interface WindowEvents {
  'ready-to-show': [];
  close: [event: CancellableEvent];
  closed: [];
}

export interface AppWindow {
  readonly id: number;
  readonly webContents: WebContents;
  show(): void;
  /** Shows without taking the keyboard focus from the program in use. */
  showInactive(): void;
  hide(): void;
  focus(): void;
  close(): void;
  destroy(): void;
  minimize(): void;
  restore(): void;
  isMinimized(): boolean;
  isVisible(): boolean;
  isFocused(): boolean;
  isDestroyed(): boolean;
  /** The id under which the window appears among the capture sources; "" before it has opened. */
  getMediaSourceId(): string;
  getBounds(): DipRect;
  setBounds(bounds: Partial<DipRect>): void;
  /** With `false`, the window takes neither clicks nor keys. */
  setEnabled(enabled: boolean): void;
  /** With `true`, clicks go to whatever lies under the window. */
  setIgnoreMouseEvents(ignore: boolean): void;
  /** Only these parts of the window are drawn and take clicks; null for all of it. */
  setShape(parts: DipRect[] | null): void;
  /** Of what is drawn, only these parts take clicks; null for all of it. */
  setInputShape(parts: DipRect[] | null): void;
  /** Darkens what lies under an `enableLargerThanScreen` window, where the desktop can blend windows. */
  setBackdrop(backdrop: WindowBackdrop | null): void;
  /** Raises it above all others, without the keyboard focus. */
  moveTop(): void;
  loadFile(path: string, options?: { hash?: string }): Promise<void>;
  loadURL(url: string): Promise<void>;
  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): () => void;
  once<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): () => void;
}

export interface NavigationEvent extends CancellableEvent {
  readonly url: string;
}

export interface WebContentsEvents {
  'will-navigate': [event: NavigationEvent];
  'will-redirect': [event: NavigationEvent];
  /** The page was reloaded, left or crashed: whatever it held is gone. */
  'page-gone': [reason: 'reload' | 'crash' | 'closed'];
}

export interface PrintMargins {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

/** Lengths in inches. */
export interface PrintOptions {
  width: number;
  height: number;
  landscape?: boolean;
  margins?: PrintMargins;
  headerTemplate?: string;
  footerTemplate?: string;
  printBackground?: boolean;
  outline?: boolean;
  tagged?: boolean;
  /** Run in the page just before, even where the page's own scripts are off. */
  script?: string;
}

export interface WebContents {
  readonly id: number;
  getURL(): string;
  isDestroyed(): boolean;
  send(channel: string, payload?: unknown): void;
  /** Changes only the fragment of the page's address. */
  setHash(hash: string): Promise<void>;
  printToPDF(options: PrintOptions): Promise<Uint8Array>;
  /** New windows are always refused; the handler is told the address. */
  setWindowOpenHandler(handler: (url: string) => void): void;
  on<E extends keyof WebContentsEvents>(
    event: E,
    listener: (...args: WebContentsEvents[E]) => void,
  ): () => void;
}

/** Who sent a message, as the page engine knows it. */
export interface Caller {
  readonly sender: WebContents;
  /** Null when the frame is gone. */
  readonly frame: { readonly url: string; readonly isTop: boolean } | null;
}

export interface IpcMain {
  // biome-ignore lint/suspicious/noExplicitAny: each channel has its own arguments
  handle(channel: string, handler: (caller: Caller, ...args: any[]) => unknown): void;
  // biome-ignore lint/suspicious/noExplicitAny: each channel has its own arguments
  on(channel: string, listener: (caller: Caller, ...args: any[]) => void): void;
}

export interface PrivilegedScheme {
  scheme: string;
  supportFetch?: boolean;
  corsEnabled?: boolean;
  stream?: boolean;
}

export interface Protocol {
  /** Once, before the layer is ready. */
  registerSchemesAsPrivileged(schemes: PrivilegedScheme[]): void;
  handle(scheme: string, handler: (request: Request) => Response | Promise<Response>): void;
  /** A file of the disk as a streamed answer with its type and length. */
  fetchFile(path: string, request?: Request): Promise<Response>;
}

export interface PermissionRequest {
  permission: string;
  /** The address that asks, when the request carries one. */
  requestingUrl?: string;
  contents: WebContents | null;
}

export interface CaptureSource {
  id: string;
  name: string;
  kind: 'screen' | 'window';
  /** A screen's display. */
  displayId?: string;
  /** A PNG data address; "" when no thumbnails were asked for. */
  thumbnail: string;
}

export interface Session {
  setPermissionRequestHandler(handler: (request: PermissionRequest) => boolean): void;
  setPermissionCheckHandler(handler: (request: PermissionRequest) => boolean): void;
  /** Answers the source that a page's next screen-capture request gets, or null to refuse it. */
  setDisplayMediaHandler(handler: (caller: Caller) => { sourceId: string } | null): void;
}

export interface SourcesOptions {
  /** All kinds when not given. */
  kind?: CaptureSource['kind'];
  /** Thumbnails fit into this box; there are none without it. */
  thumbnail?: { width: number; height: number };
}

export interface DesktopCapturer {
  getSources(options?: SourcesOptions): Promise<CaptureSource[]>;
}

export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface OpenDialogOptions {
  title?: string;
  buttonLabel?: string;
  defaultPath?: string;
  filters?: FileFilter[];
  directory?: boolean;
  multiple?: boolean;
}

export interface SaveDialogOptions {
  title?: string;
  buttonLabel?: string;
  /** A name alone is proposed in the Documents folder. */
  defaultPath: string;
  filters?: FileFilter[];
}

export interface MessageBoxOptions {
  type: 'info' | 'warning' | 'error' | 'question';
  title: string;
  message: string;
  detail?: string;
  /** The first one is the default; closing the box counts as the last one. */
  buttons: string[];
}

export interface Dialog {
  /** Paths in order, or null when cancelled. */
  showOpenDialog(owner: AppWindow | null, options: OpenDialogOptions): Promise<string[] | null>;
  showSaveDialog(owner: AppWindow | null, options: SaveDialogOptions): Promise<string | null>;
  showMessageBox(owner: AppWindow | null, options: MessageBoxOptions): Promise<number>;
}

export interface ClipboardItem {
  types: string[];
  getType(type: string): Promise<Uint8Array>;
}

export interface Clipboard {
  read(): Promise<ClipboardItem[]>;
  /** Each entry is one form of the same content, by media type. */
  write(forms: Record<string, Uint8Array | string>): Promise<void>;
}

export interface Shell {
  openExternal(url: string): Promise<void>;
  /** Answers an error text, or "" when the file was opened. */
  openPath(path: string): Promise<string>;
  showItemInFolder(path: string): Promise<string>;
}

export interface MenuItem {
  label?: string;
  type?: 'separator';
  click?: () => void;
}

export interface TrayOptions {
  /** An .ico file; a missing one gives an entry with an empty picture. */
  icon: string;
  toolTip: string;
  menu: MenuItem[];
  onClick: () => void;
}

export interface Tray {
  /** Whether a panel has taken the icon: there are desktops without one. */
  readonly isShown: boolean;
  destroy(): void;
}

export interface GlobalShortcut {
  /** False when another program holds the combination or it cannot be used. */
  register(accelerator: string, listener: () => void): Promise<boolean>;
  unregisterAll(): void;
}

export interface SafeStorage {
  isEncryptionAvailable(): boolean;
  encryptString(text: string): Uint8Array;
  decryptString(bytes: Uint8Array): string;
}

export interface Display {
  /** Its name in the system, such as "HDMI-1". */
  id: string;
  primary: boolean;
  scaleFactor: number;
  bounds: DipRect;
  workArea: DipRect;
  physicalBounds: PhysicalRect;
}

export interface Screen {
  getAllDisplays(): Display[];
  getPrimaryDisplay(): Display;
  getDisplayNearestPoint(point: DipPoint): Display;
  getCursorScreenPoint(): Promise<DipPoint>;
  physicalToDip(rect: PhysicalRect): DipRect;
  dipToPhysical(rect: DipRect): PhysicalRect;
}

export interface NativeTheme {
  /** Rules native dialogs and the colour scheme that pages prefer. */
  themeSource: 'system' | 'light' | 'dark';
}
