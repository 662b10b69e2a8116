import { tell } from './bridgeHost';

/** Keys that do something in a browser and nothing in an application. */
const browserKeys = {
  plain: ['F1', 'F3', 'F5', 'F6', 'F7', 'F10', 'F11', 'F12', 'BrowserHome'],
  control: 'abcdefghijklmnopqrstuvwxyz0123456789+-='.split(''),
  alt: ['Home', 'd', 'e', 'f'],
};

/** Control with these keys edits text, or gives rich text its looks. */
const editing = ['a', 'c', 'v', 'x', 'z', 'y'];
const formatting = ['b', 'i', 'u'];

export function guardPage(): void {
  whenUnused('keydown', (event) => {
    if (isBrowserKey(event)) event.preventDefault();
  });
  whenUnused('wheel', (event) => {
    if (event.ctrlKey) event.preventDefault();
  });
  whenUnused('contextmenu', (event) => {
    if (isEditable(event.target)) offerNoLinks();
    else event.preventDefault();
  });
  for (const type of ['dragover', 'drop'] as const)
    whenUnused(type, (event) => {
      if (isEditable(event.target) && !event.dataTransfer?.types.includes('Files')) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
    });
  for (const type of ['click', 'auxclick'] as const) whenUnused(type, refuseNewWindow);
  window.navigation?.addEventListener('navigate', refuseNavigation);
}

/** Runs after every listener of the page, and only when none of them has used the event. */
function whenUnused<E extends keyof WindowEventMap>(type: E, act: (event: WindowEventMap[E]) => void): void {
  const last = (event: WindowEventMap[E]) => {
    if (!event.defaultPrevented) act(event);
  };
  // Listeners run in the order of their adding, so this one is added anew as each event sets out.
  window.addEventListener(
    type,
    () => {
      window.removeEventListener(type, last);
      window.addEventListener(type, last, { passive: false });
    },
    { capture: true, passive: true },
  );
}

function isBrowserKey(event: KeyboardEvent): boolean {
  const key = event.key.length === 1 ? event.key.toLowerCase() : event.key;
  if (browserKeys.plain.includes(key)) return true;
  if (event.altKey && !event.ctrlKey) return browserKeys.alt.includes(key);
  if (!event.ctrlKey && !event.metaKey) return false;
  if (['Tab', 'PageUp', 'PageDown', 'F4', 'Delete'].includes(key)) return key !== 'Delete' || event.shiftKey;
  // It would select the whole interface.
  if (key === 'a' && !isEditable(event.target)) return true;
  if (!event.shiftKey && editing.includes(key)) return false;
  if (formatting.includes(key) && event.target instanceof HTMLElement && event.target.isContentEditable)
    return false;
  // Paste as plain text, and redo.
  if (event.shiftKey && ['v', 'z'].includes(key)) return false;
  return browserKeys.control.includes(key);
}

const TEXT_FIELDS = `textarea, input:not(${['button', 'checkbox', 'color', 'file', 'radio', 'range', 'submit']
  .map((type) => `[type=${type}]`)
  .join()})`;

function isEditable(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.isContentEditable || target.matches(TEXT_FIELDS));
}

/**
 * The menu of a text field has entries for the link under the pointer, which open it in a browser. The engine
 * looks for that link once the event is over, and finds none that lets the pointer through.
 */
function offerNoLinks(): void {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync('a { pointer-events: none !important }');
  document.adoptedStyleSheets.push(sheet);
  setTimeout(() => {
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter((other) => other !== sheet);
  });
}

function refuseNewWindow(event: MouseEvent): void {
  const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
  if (!link?.href) return;
  const opens =
    (link.target && link.target !== '_self') || event.button === 1 || event.ctrlKey || event.shiftKey;
  if (!opens) return;
  event.preventDefault();
  tell({ kind: 'open', url: link.href });
}

/** The core decides about leaving the page; moving within it and loading it again are the page's own affair. */
function refuseNavigation(event: NavigateEvent): void {
  if (event.hashChange || event.destination.sameDocument || event.navigationType === 'reload') return;
  if (!event.cancelable) return;
  event.preventDefault();
  tell({ kind: 'navigate', url: event.destination.url });
}
