// Global shortcuts as X11 passive key grabs.
import type { XEvent } from 'x11';
import type { GlobalShortcut } from '../types';
import { connectX11, type XConnection } from '../x11/connection';
import { type KeyCombination, parseAccelerator } from './accelerator';

const CAPS_LOCK = 2;
const NUM_LOCK = 16;
const LOCKS = [0, CAPS_LOCK, NUM_LOCK, CAPS_LOCK | NUM_LOCK];
const EVERY_MODIFIER = 0xff;
const GOES_ON = 1;

interface Shortcut extends KeyCombination {
  listener: () => void;
}

let held: Shortcut[] = [];
let hearing: XConnection | null = null;
/** A key that stays down repeats as a release and a press of the same moment. */
let released: XEvent | null = null;

const isSame = (a: KeyCombination, b: KeyCombination) =>
  a.keycode === b.keycode && a.modifiers === b.modifiers;

function hear(event: XEvent): void {
  if (event.name === 'KeyRelease') released = event;
  if (event.name !== 'KeyPress') return;
  if (released?.keycode === event.keycode && released?.time === event.time) return;
  const modifiers = event.buttons & EVERY_MODIFIER & ~(CAPS_LOCK | NUM_LOCK);
  held.find((one) => isSame(one, { keycode: event.keycode, modifiers }))?.listener();
}

/** Takes a combination for this application alone; false when another program holds it. */
async function grab(
  { X, request, root }: XConnection,
  { keycode, modifiers }: KeyCombination,
): Promise<boolean> {
  const grabs = LOCKS.map((lock) => request('GrabKey', root, 0, modifiers | lock, keycode, GOES_ON, GOES_ON));
  const results = await Promise.allSettled(grabs);
  if (results.every(({ status }) => status === 'fulfilled')) return true;
  for (const lock of LOCKS) X.UngrabKey(root, keycode, modifiers | lock);
  return false;
}

export const globalShortcut: GlobalShortcut = {
  async register(accelerator, listener) {
    const combination = parseAccelerator(accelerator);
    // Only the first of two that are alike would ever be heard.
    if (!combination || held.some((one) => isSame(one, combination))) return false;
    const connection = await connectX11();
    if (hearing !== connection) connection.X.on('event', hear);
    hearing = connection;
    // Held from now on, so that giving up all of them includes one that is still being asked for.
    const shortcut = { ...combination, listener };
    held.push(shortcut);
    const taken = await grab(connection, combination);
    if (!taken) held = held.filter((one) => one !== shortcut);
    return taken;
  },

  unregisterAll() {
    for (const { keycode, modifiers } of held)
      for (const lock of LOCKS) hearing?.X.UngrabKey(hearing.root, keycode, modifiers | lock);
    held = [];
  },
};
