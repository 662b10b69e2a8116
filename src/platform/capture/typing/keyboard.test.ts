import { execFileSync } from 'node:child_process';
import { setTimeout } from 'node:timers/promises';
import { beforeAll, expect, it } from 'vitest';
import { startVirtualDisplay } from '../../../../scripts/lib/session.mjs';
import { eventually } from '../../../../test/support/eventually';
import { connectX11 } from '../../x11/connection';
import { watchKeymap } from '../../x11/keymap';
import { watchInput } from '../hook/input';
import { Keyboard } from './keyboard';
import { EMPTY_LINE, edited } from './typedLine';

const keyboard = new Keyboard();
let line = EMPTY_LINE;
let changes = 0;

beforeAll(async () => {
  process.env.DISPLAY = (await startVirtualDisplay()).display;
  await watchKeymap(await connectX11(), (keymap) => {
    keyboard.keymap = keymap;
    changes++;
  });
  await watchInput((event) => {
    if (event.kind === 'key') line = edited(line, keyboard.read(event));
  });
});

async function use(layout: string): Promise<void> {
  const before = changes;
  execFileSync('setxkbmap', ['-layout', layout]);
  await eventually(() => expect(changes).toBeGreaterThan(before));
  // One layout is announced in several steps.
  await setTimeout(200);
  line = EMPTY_LINE;
}

/** Presses real keys: those that write these characters in the layout. */
const xdotool = (...args: string[]) =>
  execFileSync('xdotool', args, { env: { ...process.env, LC_ALL: 'C.UTF-8' } });

it.each([
  ['us', 'Hello ~ "World"'],
  ['gb', 'C:\\Temp a | b £5'],
  ['de', 'Menge < 5, reis 20 € netto {@} ß'],
  ['fr', 'ça été à 5 € @#'],
  ['pl', 'łódź ą ę ŻÓŁĆ'],
  ['es', 'año \\ | ¿?'],
  ['gr', 'ο λογος σας'],
  ['us,de,ru', 'y zß@ йцу'],
])('reads what is typed on a keyboard of the layout %s', async (layout, text) => {
  await use(layout);
  xdotool('type', text);
  await eventually(() => expect(line).toEqual({ before: text, after: '', isUnknown: false }));
});

it('reads accents, edits and locks', async () => {
  await use('es');
  const accents = [
    'dead_acute',
    'a',
    'dead_diaeresis',
    'U',
    'dead_grave',
    'space',
    'dead_acute',
    'dead_acute',
  ];
  xdotool('key', ...accents);
  await eventually(() => expect(line.before).toBe('áÜ`´'));
  xdotool('key', 'Home', 'Delete', 'Caps_Lock', 'x', '1', 'Caps_Lock', 'End', 'BackSpace');
  await eventually(() => expect(line).toEqual({ before: 'X1Ü`', after: '', isUnknown: false }));
  xdotool('key', 'F1');
  await eventually(() => expect(line.isUnknown).toBe(true));
  xdotool('key', 'ctrl+c');
  await eventually(() => expect(line).toBe(EMPTY_LINE));
});
