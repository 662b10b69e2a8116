import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import sharp from 'sharp';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { startSessionBus, startVirtualDisplay } from '../../../scripts/lib/session.mjs';
import { eventually } from '../../../test/support/eventually';
import { buildProgram } from '../../../test/support/program';
import type { PhysicalRect } from '../types';
import { ThreadClient } from './threadClient';
import type { HookConfig, HookEvent, NativeElement, NativeModule } from './types';

/** The whole module against a real program: a small dialog on a display of its own. */

const folder = mkdtempSync(join(tmpdir(), 'capture-'));
const run = promisify(execFile);
let capture: Required<NativeModule>;
let dialog: number;
let script: string;

beforeAll(async () => {
  const building = buildProgram('src/platform/capture/thread.ts');
  process.env.DISPLAY = (await startVirtualDisplay()).display;
  // The accessibility bus takes its name from the display of the session bus.
  process.env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;
  script = await building;
  capture = new ThreadClient(script).module;
  const place = ['--width=600', '--height=300', '--posx=200', '--posy=100', '--title=Customer'];
  const fields = [
    '--field=Name',
    'Ada',
    '--field=Town',
    '',
    '--field=Code:H',
    '',
    '--field=Notes:TXT',
    'old',
  ];
  const yad = ['yad', '--form', ...place, ...fields, '--button=Save file:0'];
  dialog = await openProgram(...yad);
  await shown('Save file', 'Button');
});

// The display ends with this process: the library that watches input would take the process along.
afterAll(() => {
  if (dialog) process.kill(dialog);
  for (const made of [folder, dirname(script)]) rmSync(made, { recursive: true, maxRetries: 10 });
});

const config: HookConfig = {
  enabled: true,
  trigger: 'click',
  triggerKey: 'Ctrl',
  rightClicks: true,
  area: 'window',
  captureOutsideRegion: false,
  preCapture: true,
  ignoreOwnProcess: false,
  // A busy machine must not reach it.
  elementTimeoutMs: 20_000,
  captureTyping: true,
};

/** From a shell that ends at once: the module leaves out what this process has started itself. */
async function openProgram(...command: string[]): Promise<number> {
  const { stdout } = await run('sh', ['-c', '"$@" >/dev/null 2>&1 & echo $!', 'sh', ...command]);
  return Number(stdout);
}

const xdotool = (...args: (string | number)[]) => run('xdotool', args.map(String));

async function find(name: string, type: string): Promise<NativeElement | undefined> {
  const [found] = await capture.findElements(name, type, 5, 5000);
  if (!found) return undefined;
  // Events tell the window beside the element.
  const { window: _, ...element } = found;
  return element;
}

/** Waits for it: a busy program shows it late, or tells of it late. */
const shown = (name: string, type: string) =>
  eventually(async () => {
    const element = await find(name, type);
    expect(element, name).toBeDefined();
    return element!;
  });

const centerOf = ({ bounds }: NativeElement) =>
  [bounds.x + Math.round(bounds.width / 2), bounds.y + Math.round(bounds.height / 2)] as const;

async function clickOn(name: string, type = 'Edit', button = 1) {
  await xdotool('mousemove', ...centerOf(await shown(name, type)), 'click', button);
}

/** The hook asks what is under a resting pointer. When the program has answered the same here, it has answered there. */
async function restAndPress(element: NativeElement) {
  const [x, y] = centerOf(element);
  await xdotool('mousemove', x, y, 'sleep', 0.5);
  await capture.elementFromPoint({ x, y }, 10_000);
  await xdotool('sleep', 0.5, 'click', 1);
}

it('finds a control once, also while a menu of its window is open', async () => {
  const [x, y] = centerOf(await shown('Town', 'Edit'));
  await xdotool('mousemove', x, y, 'click', 3);
  const inMenu = { x: x + 20, y: y + 20 };
  await eventually(async () => {
    expect(await capture.elementFromPoint(inMenu, 5000)).toMatchObject({ controlType: 'MenuItem' });
  });
  const found = await capture.findElements('Town', 'Edit', 5, 5000);
  await xdotool('key', 'Escape');
  expect(found).toHaveLength(1);
});

describe('the hook', () => {
  let events: HookEvent[] = [];
  const watch = (changes: Partial<HookConfig> = {}) =>
    capture.startClickHook((event) => events.push(event), { ...config, ...changes });
  const arrived = (count: number) => eventually(() => expect(events).toHaveLength(count));

  beforeEach(() => {
    events = [];
  });

  it('tells which control was clicked and keeps the picture of that moment', async () => {
    await watch();
    await clickOn('Town', 'Edit', 3);
    await arrived(1);
    await xdotool('key', 'Escape');
    const town = await shown('Town', 'Edit');
    const [x, y] = centerOf(town);
    const [event] = events;
    expect(event).toMatchObject({ kind: 'click', button: 'right', x, y, element: town, hasFrame: true });
    expect(event?.window).toMatchObject({ title: 'Customer', processName: 'yad', bounds: event?.area });

    const path = join(folder, 'frame.png');
    await capture.takeHookFrame(event!.id, path);
    const { width, height } = event!.area;
    await expect(sharp(path).metadata()).resolves.toMatchObject({ width, height });
    await expect(capture.takeHookFrame(event!.id, path)).rejects.toThrow(
      'No picture of this moment was kept',
    );
    await capture.stopClickHook(true);
  });

  it('names a button though its click closes the window at once', async () => {
    await openProgram('yad', '--title=Leaving', '--text=Sure?', '--button=Leave:0');
    const leave = await shown('Leave', 'Button');
    await watch();
    // The name is asked for while the pointer rests: after the click nobody is left to tell it.
    await restAndPress(leave);
    await arrived(1);
    await capture.stopClickHook(true);
    expect(events[0]).toMatchObject({ element: leave, window: { title: 'Leaving' } });
    await eventually(async () => expect(await find('Leave', 'Button')).toBeUndefined());
  });

  it('turns typing into one entry a field and never reads a password', async () => {
    // Nobody leaves a field with the last letter, or types on before the next one shows that it has the keyboard.
    const nextField = () => xdotool('sleep', 0.5, 'key', 'Tab', 'sleep', 0.5);
    await watch({ preCapture: false });
    await clickOn('Town');
    await xdotool('type', 'Pariss');
    await xdotool('key', 'BackSpace');
    await nextField();
    await xdotool('type', 'hunter2');
    await nextField();
    await xdotool('type', 'two ');
    await xdotool('key', 'Return');
    await xdotool('type', 'lines');
    await clickOn('Name');
    await arrived(5);
    expect(
      events.map(({ kind, typedText, secret, endKey }) => ({ kind, typedText, secret, endKey })),
    ).toEqual([
      { kind: 'click', secret: false },
      { kind: 'type', typedText: 'Paris', secret: false, endKey: 'tab' },
      { kind: 'type', secret: true, endKey: 'tab' },
      { kind: 'type', typedText: 'two \nlines', secret: false },
      { kind: 'click', secret: false },
    ]);
    expect(events.map((event) => event.element?.label)).toEqual(['Town', 'Town', 'Code', 'Notes', 'Name']);
    expect(JSON.stringify(events)).not.toContain('hunter2');
    await capture.stopClickHook(true);
  });

  it('covers a password also after a key has let it show', async () => {
    const fields = ['--field=Pin:H', 'hunter2', '--field=Show:CHK', 'FALSE', '--field=Street', ''];
    const login = await openProgram('yad', '--form', '--title=Login', '--width=300', ...fields);
    try {
      const pin = await shown('Pin', 'Edit');
      const street = centerOf(await shown('Street', 'Edit'));
      await watch({ preCapture: false });
      await restAndPress(pin);
      await xdotool('sleep', 0.5, 'key', 'Tab', 'sleep', 0.5);
      await xdotool('key', 'space', 'mousemove', ...street, 'click', 1);
      await arrived(2);
      for (const { passwords } of events) expect(passwords).toContainEqual(pin.bounds);
    } finally {
      await capture.stopClickHook(true);
      process.kill(login);
    }
  });

  it('tells what was typed into a number field before the press on its own button', async () => {
    const order = await openProgram(
      'yad',
      '--form',
      '--title=Order',
      '--width=300',
      '--field=Count:NUM',
      '1',
    );
    try {
      await shown('Count', 'Spinner');
      await watch({ preCapture: false });
      await clickOn('Count', 'Spinner');
      await xdotool('key', 'ctrl+a', 'type', '5');
      const { x, y, width, height } = (await shown('Count', 'Spinner')).bounds;
      await xdotool('mousemove', x + width - 12, y + height / 2, 'click', 1);
      await arrived(3);
      expect(events.map(({ button, typedText }) => typedText ?? button)).toEqual(['left', '5', 'left']);
    } finally {
      await capture.stopClickHook(true);
      process.kill(order);
    }
  });

  it('tells what was typed before the menu that is opened on it', async () => {
    await clickOn('Town');
    await xdotool('key', 'ctrl+a', 'BackSpace');
    await watch({ preCapture: false });
    await clickOn('Town');
    await xdotool('type', 'Paris');
    await clickOn('Town');
    await clickOn('Town', 'Edit', 3);
    await arrived(4);
    await xdotool('key', 'Escape');
    expect(events.map(({ button, typedText }) => typedText ?? button)).toEqual([
      'left',
      'left',
      'Paris',
      'right',
    ]);
    await capture.stopClickHook(true);
  });

  it('tells what is typed on a German keyboard, in a field and in a terminal', async () => {
    const type = async (text: string, key: string) => {
      await run('xdotool', ['type', '--delay', '30', text], { env: { ...process.env, LC_ALL: 'C.UTF-8' } });
      await xdotool('sleep', 0.3, 'key', key, 'sleep', 0.5);
    };
    await run('setxkbmap', ['de']);
    await watch({ preCapture: false });
    let terminal = 0;
    try {
      await clickOn('Town');
      await xdotool('key', 'ctrl+a');
      await type('Menge < 5, 20 € {@}', 'Tab');
      terminal = await openProgram('xterm', '-e', 'bash', '--norc');
      await eventually(async () => expect((await capture.activeWindow())?.processName).toBe('xterm'));
      await xdotool('sleep', 1);
      await type('echo "a | b"', 'Return');
      await type('read -s', 'Return');
      await type('hunter2', 'Return');
      await arrived(5);
      const typed = events.slice(1).map(({ typedText, secret }) => typedText ?? secret);
      expect(typed).toEqual(['Menge < 5, 20 € {@}', 'echo "a | b"', 'read -s', true]);
      expect(JSON.stringify(events)).not.toContain('hunter2');
    } finally {
      if (terminal) process.kill(terminal);
      await run('setxkbmap', ['us']);
      await capture.stopClickHook(true);
    }
    await clickOn('Town');
    await xdotool('key', 'ctrl+a', 'type', 'Paris');
  });

  it('delivers what is being typed when it ends, but not what stood there before', async () => {
    await watch({ excludeExistingText: true });
    await clickOn('Name');
    await xdotool('key', 'End');
    await xdotool('type', ' Lovelace');
    await capture.stopClickHook();
    expect(events.map((event) => event.typedText)).toEqual([undefined, ' Lovelace']);

    await watch();
    await clickOn('Name');
    await arrived(3);
    await xdotool('type', 'x');
    events = [];
    await capture.stopClickHook(true);
    expect(events).toEqual([]);
  });

  it('goes on after a picture whose text cannot be read', async () => {
    const path = join(folder, 'strip.png');
    await sharp({ create: { width: 16_384, height: 20, channels: 3, background: 'white' } }).toFile(path);
    await watch();
    await expect(capture.recognizeText(path, true)).rejects.toThrow();
    await clickOn('Town');
    await arrived(1);
    await capture.stopClickHook(true);
  });

  it('gives a step also for a program that hangs', async () => {
    const town = centerOf(await shown('Town', 'Edit'));
    await watch({ elementTimeoutMs: 1500 });
    process.kill(dialog, 'SIGSTOP');
    try {
      await xdotool('mousemove', ...town, 'sleep', 0.2, 'click', 1);
      await arrived(1);
      expect(events).toMatchObject([{ kind: 'click', element: undefined }]);
    } finally {
      process.kill(dialog, 'SIGCONT');
      await capture.stopClickHook(true);
    }
  });

  it('listens only to the clicks asked for', async () => {
    await watch({ trigger: 'click-with-key', rightClicks: false, captureTyping: false });
    await clickOn('Town');
    await xdotool('keydown', 'ctrl');
    await clickOn('Town', 'Edit', 3);
    await clickOn('Name');
    await xdotool('keyup', 'ctrl');
    const region = { x: 0, y: 0, width: 50, height: 50 };
    await capture.configureClickHook({ ...config, area: 'region', region });
    await clickOn('Town');
    await capture.configureClickHook({ ...config, area: 'region', region, captureOutsideRegion: true });
    await clickOn('Notes');
    // A stopped hook waits only a moment for names.
    await arrived(2);
    await capture.stopClickHook();
    expect(events.map((event) => [event.element?.label, event.area])).toEqual([
      ['Name', expect.objectContaining({ width: expect.any(Number) })],
      ['Notes', region],
    ]);
  });
});

/** With a scale of 2, as on a dense screen, its window takes as much of the screen. */
function openBrowser(address: string, width = 500, mode = '--app=', scale = 1): Promise<number> {
  // As automated, it offers to save no password.
  const options = [
    '--no-sandbox',
    '--test-type',
    '--no-first-run',
    '--password-store=basic',
    '--enable-automation',
  ];
  const place = [
    `--window-position=${Math.min(900, 1590 - width) / scale},${20 / scale}`,
    `--window-size=${width / scale},${940 / scale}`,
    `--force-device-scale-factor=${scale}`,
    `--user-data-dir=${folder}/browser`,
  ];
  return openProgram('/usr/bin/chromium', ...options, ...place, mode + address);
}

async function openFirefox(address: string): Promise<number> {
  const profile = mkdtempSync(join(folder, 'firefox-'));
  // It would open a second page about its data, and a panel that offers to save each password.
  await writeFile(
    join(profile, 'user.js'),
    'user_pref("datareporting.policy.dataSubmissionEnabled", false); user_pref("signon.rememberSignons", false);',
  );
  const browser = await openProgram('firefox', '--no-remote', '--profile', profile, '--kiosk', address);
  // Until then, all that it shows still moves.
  const screen = { x: 0, y: 0, width: 1600, height: 1000 };
  await eventually(async () => expect((await capture.activeWindow())?.bounds).toEqual(screen));
  return browser;
}

/** Lets a page show which of its controls has the keyboard, and how many letters were in the last that was typed into. */
const TELL_KEYBOARD = `const [inUse, typed] = ['p', 'p'].map((tag) => document.body.appendChild(document.createElement(tag)))
inUse.style.marginTop = '200px'
addEventListener('focusin', ({ target }) => {
  inUse.textContent = 'In ' + (target.ariaLabel ?? (target.labels?.[0] ?? target).innerText).trim()
})
addEventListener('input', ({ target }) => { typed.textContent = target.value.length + ' letters' })`;

/** Waits until the browser tells so of its page: then it has told of the keyboard and the letters too. */
const tells = (text: string) =>
  eventually(async () => {
    const { handle, bounds } = (await capture.activeWindow())!;
    const query = { window: handle, point: bounds, timeoutMs: 5000 };
    expect(await capture.visibleText(query)).toContain(text);
  });

/** It writes its profile until it is gone. */
async function closeBrowser(pid: number): Promise<void> {
  process.kill(pid);
  await eventually(() => expect(() => process.kill(pid, 0)).toThrow());
}

const TELL_PLACES = `document.title = [...document.querySelectorAll('[id]')].map((part) => {
  const { x, y, width, height } = part.getBoundingClientRect()
  return [part.id, Math.round(x + width / 2), Math.round(y + height / 2)].join(' ') }).join(',')`;

/** Labels in a page that tells in its title where its parts stand, counted from a field of it. */
async function labelsFrom(id: string, label: string) {
  const field = await shown(label, 'Edit');
  const { title } = (await capture.windowFromPoint(field.bounds))!;
  const places = title.split(',').map((part) => part.split(' '));
  const [, ...middle] = places.find(([each]) => each === id)!.map(Number);
  const corner = centerOf(field).map((at, axis) => at - middle[axis]!);
  return async (id: string, right = 0) => {
    const [, x = 0, y = 0] = places.find(([each]) => each === id)!.map(Number);
    const point = { x: corner[0]! + x + right, y: corner[1]! + y };
    return (await capture.elementFromPoint(point, 10_000))?.label;
  };
}

it('names the controls of a web page after themselves or their captions, never after what lies beneath', async () => {
  const page = join(folder, 'page.html');
  await writeFile(
    page,
    `<!doctype html><style>div, p { margin: 4px 0 } ul { list-style: none } .closed::before { content: "+ " }
    .hidden { position: absolute; width: 0; height: 0; opacity: 0; margin: 0 } i { display: inline-block; width: 40px; height: 20px; background: gray }
    </style><div>Street <input id="street" placeholder="Enter street"></div>
    <div>Second name:<br><input id="second"></div>
    <div><label for="mail">E-mail *</label> <input id="mail"></div>
    <div><input id="only" placeholder="Search contacts"></div>
    <table><tr><th>Item<th>Amount<tr><td>Paper<td><input id="amount" size="4"></table>
    <table><tr><th>Mileage:<td><input id="mileage" size="4"></table>
    <p><label><input type="checkbox" id="receipt"> I have a receipt</label></p>
    <p><input type="checkbox" id="urgent"><label for="urgent">Urgent</label>
    <select id="ward"><option>Ward A<option>Ward B</select></p>
    <p><a id="suppliers" href="#"><b style="display: block">Suppliers</b>12 companies</a></p>
    <p>Branch <input> <br><small>As on your card</small></p><p><input id="note" placeholder="Note"></p>
    <button>Defaults</button><div style="display: flex; justify-content: space-between">Text size <input id="size" size="4"></div>
    <div>Sort by <input size="4"></div><div><input id="filter" placeholder="Filter"></div>
    <p><label for="half">Half day</label> <span id="switch"><input type="checkbox" id="half" class="hidden"><i></i></span></p>
    <p><label for="team">Team</label> <span class="drawn"><input role="combobox" id="team" class="hidden">
    <span id="list">Please choose</span></span></p>
    <p><label for="gas">Heating</label> <span><input id="gas" class="hidden"><span id="heating">Gas</span>
    <button aria-label="Clear">×</button></span></p>
    <p><label for="work">Kind of work</label> <span role="combobox" id="kind" tabindex="0"><input id="work" style="width: 4px">Brakes</span></p>
    <table><tr><th>Article<th><tr><td><select id="article"><option>Paper A4</select><td><button id="bell" style="position: relative">
    <i></i></button></table><p style="margin: 0">Mia Sand</p><button id="sand"><i></i></button>
    <p><input type="checkbox" aria-label="Buy milk"> <i id="bin"></i></p>
    <p><select aria-label="Colour"><option>Red</select> <span id="reset">Reset</span></p>
    <p><a href="#" id="cards" class="closed">Card settings</a></p>
    <p><button id="refresh" title="Refresh list">↻</button> <button id="pay" aria-label="Pay invoice 5">Pay</button></p>
    <p contenteditable id="reply">See you at noon</p>
    <p contenteditable id="message" role="textbox" aria-placeholder="Write a message"></p>
    <select id="category" aria-label="Category" style="width: 200px"><option>Travel<option>Meals</select>
    <div style="position: relative; height: 90px"><button style="width: 200px; height: 60px">Covered</button>
    <ul style="position: absolute; top: 0; left: 0; width: 200px; margin: 0; padding: 0; background: white">
    <li id="python"><div>Python</div><li><div>Ruby</div></ul></div>
    <div id="tooltip" style="position: absolute; margin: 0; transform: translateX(-50%); background: white">Set reminder</div>
    <script>onload = () => { const { x, width, bottom } = bell.getBoundingClientRect()
    tooltip.style.left = x + width / 2 + 'px'; tooltip.style.top = bottom + scrollY + 5 + 'px'; ${TELL_PLACES} }</script>`,
  );
  const browser = await openBrowser(`file://${page}`);
  try {
    const labelAt = await labelsFrom('street', 'Street');
    const expected = {
      street: 'Street',
      second: 'Second name',
      mail: 'E-mail',
      only: 'Search contacts',
      amount: 'Amount',
      mileage: 'Mileage',
      // The text of another control is no caption.
      ward: '',
      suppliers: 'Suppliers',
      // What stands under a field explains it, and what stands before one names it.
      note: 'Note',
      filter: 'Filter',
      size: 'Text size',
      // The real control is hidden behind what the page draws.
      switch: 'Half day',
      list: 'Team',
      heating: 'Heating',
      kind: 'Kind of work',
      article: 'Article',
      // Only what stands beside its middle is the tooltip of a button.
      bell: 'Set reminder',
      sand: '',
      bin: '',
      reset: 'Reset',
      cards: 'Card settings',
      refresh: 'Refresh list',
      // The rest of its name is for screen readers, though older steps have it.
      pay: 'Pay',
      // What somebody wrote is no name.
      reply: '',
      message: 'Write a message',
      category: 'Category',
      python: 'Python',
    };
    for (const [id, label] of Object.entries(expected)) expect(await labelAt(id), id).toBe(label);
    // A click on its text ticks the box.
    expect(await labelAt('receipt', 60)).toBe('I have a receipt');

    expect(await find('Pay invoice 5', 'Button')).toMatchObject({ label: 'Pay' });

    // The chosen entry of a closed list is told as showing.
    expect(await find('Travel', 'MenuItem')).toBeUndefined();
    await clickOn('Category', 'ComboBox');
    await shown('Travel', 'MenuItem');
    // Entries are told only as wide as their texts.
    const { bounds: field } = await shown('Category', 'ComboBox');
    const meals = { x: field.x + field.width - 15, y: field.y + field.height + 36 };
    await eventually(async () =>
      expect(await capture.elementFromPoint(meals, 10_000)).toMatchObject({ label: 'Meals' }),
    );
  } finally {
    await closeBrowser(browser);
  }
});

it('names what pages build of plain boxes, and nothing after a table or a shade beside it', async () => {
  const page = join(folder, 'boxes.html');
  await writeFile(
    page,
    `<!doctype html><p><label>Street <input id="street"></label></p>
    <label>Department</label><div id="department" tabindex="0" style="display: flex"><div>Choose</div><div>▾</div></div>
    <div style="display: flex"><table><tr><th>Count<tr><td>12</table><textarea id="remarks"></textarea></div>
    <div style="position: relative"><button style="width: 100%">Pay</button><div id="shade" style="position: absolute; inset: 0"></div></div>
    <div style="position: relative"><div id="menu" style="position: absolute; inset: 0; z-index: 1"></div><p><button style="width: 100%">Print</button></p></div>
    <script>onload = () => { ${TELL_PLACES} }</script>`,
  );
  const browser = await openBrowser(`file://${page}`);
  try {
    const labelAt = await labelsFrom('street', 'Street');
    const expected = {
      department: 'Department',
      // What stands in a table belongs to nothing beside it.
      remarks: '',
      // Pages put a menu behind what shades the rest.
      shade: '',
      menu: 'Print',
    };
    for (const [id, label] of Object.entries(expected)) expect(await labelAt(id), id).toBe(label);
  } finally {
    await closeBrowser(browser);
  }
});

it('keeps a web password secret that was let show before it was typed', async () => {
  const page = join(folder, 'shown.html');
  await writeFile(
    page,
    `<!doctype html><p id="one"></p><script>function build(type, word, next) {
      one.innerHTML = '<label for="key">Password ' + word + '</label> <input id="key"> <button>' + word + '</button>'
      one.querySelector('input').type = type
      one.querySelector('button').onclick = () => build(next, 'Hide', next)
    }
    build('password', 'Show', 'text')
    ${TELL_KEYBOARD}</script>`,
  );
  const browser = await openBrowser(`file://${page}`);
  const events: HookEvent[] = [];
  try {
    const button = await shown('Show', 'Button');
    await capture.startClickHook((event) => events.push(event), config);
    await restAndPress(button);
    await clickOn('Password Hide');
    await tells('In Password Hide');
    await xdotool('sleep', 1, 'type', '--delay', 150, 'hunter2');
    await tells('7 letters');
    await xdotool('sleep', 0.5, 'key', 'Tab');
    await eventually(() => expect(events).toHaveLength(3));
    expect(events[2]).toMatchObject({ kind: 'type', secret: true });
    expect(JSON.stringify(events)).not.toContain('hunter2');
  } finally {
    await capture.stopClickHook(true);
    await closeBrowser(browser);
  }
});

it('names what is clicked in a browser on a dense screen, and covers the password that its page lets show', async () => {
  const page = join(folder, 'dense.html');
  await writeFile(
    page,
    `<!doctype html><p><label>Key <input type="password" id="key" value="hunter2"></label>
    <p><button onclick="key.type = 'text'">Show</button> <button>Next</button><script>${TELL_KEYBOARD}</script>`,
  );
  const browser = await openBrowser(`file://${page}`, 800, '--app=', 2);
  const events: HookEvent[] = [];
  try {
    const key = await shown('Key', 'Edit');
    await capture.startClickHook((event) => events.push(event), { ...config, captureTyping: false });
    for (const name of ['Show', 'Next']) {
      await restAndPress(await shown(name, 'Button'));
      await tells(`In ${name}`);
    }
    await eventually(() => expect(events).toHaveLength(2));
    expect(events.map(({ element }) => element?.label)).toEqual(['Show', 'Next']);
    expect(events[1]!.passwords).toContainEqual(key.bounds);
  } finally {
    await capture.stopClickHook(true);
    await closeBrowser(browser);
  }
});

const SHOW_CODE = {
  'changes its field': `code.type = 'text'; button.textContent = 'Hide'`,
  'puts another one in its place': `build('text', code.value)`,
  'loads anew': `sessionStorage.code = code.value; location = '?shown'`,
};

/** A sign-in that asks for a code, and then for a street in the same place. */
const signIn = (show: string) => `<!doctype html><title>Sign in</title><p id="form"></p><script>
  const build = (type, value) => {
    form.style.marginTop = type === 'text' ? '40px' : ''
    form.innerHTML = '<label>Login code <input id="code"></label> <button id="button"></button> <a href="?next">Sign in</a>'
    Object.assign(code, { type, value })
    button.textContent = type === 'text' ? 'Hide' : 'Show'
    button.onclick = () => { ${show} }
  }
  if (location.search === '?next') {
    document.title = 'Your address'
    form.innerHTML = '<label>Street <input value="Elm Road 5"></label> <button>Next</button>'
  } else build(location.search ? 'text' : 'password', sessionStorage.code ?? '')
</script>`;

it.each(
  Object.entries(SHOW_CODE).flatMap(([how, show]) => [
    ['Chromium', how, show, openBrowser] as const,
    ['Firefox', how, show, openFirefox] as const,
  ]),
)('hides a password in every picture of a sign-in with %s whose page %s to show it', async (...kind) => {
  const [, , show, open] = kind;
  const server = createServer((_, response) => response.end(signIn(show))).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const browser = await open(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
  const events: HookEvent[] = [];
  const press = async (name: string, type: string) => {
    const control = await shown(name, type);
    await xdotool('mousemove', ...centerOf(control), 'sleep', 1, 'click', 1);
  };
  try {
    await shown('Login code', 'Edit');
    await capture.startClickHook((event) => events.push(event), config);
    await press('Login code', 'Edit');
    const { bounds: hidden } = await shown('Login code', 'Edit');
    await xdotool('sleep', 0.3, 'type', '--delay', 80, 'hunter2');
    await press('Show', 'Button');
    await shown('Hide', 'Button');
    const { bounds: readable } = await shown('Login code', 'Edit');
    await press('Sign in', 'Hyperlink');
    await press('Next', 'Button');
    await eventually(() => expect(events).toHaveLength(5));
    const [click, typed, ...presses] = events;
    expect(click).toMatchObject({ kind: 'click', element: { isPassword: true } });
    expect(typed).toMatchObject({ kind: 'type', secret: true, element: { bounds: hidden } });
    expect(presses[0]!.passwords).toContainEqual(hidden);
    expect(presses[1]!.passwords).toContainEqual(readable);
    expect(presses[2]!.passwords).toEqual([]);
    expect(JSON.stringify(events)).not.toContain('hunter2');
  } finally {
    await capture.stopClickHook(true);
    await closeBrowser(browser);
    server.close();
  }
});

it.each([
  ['Chromium', openBrowser],
  ['Firefox', openFirefox],
])('tells what was typed into a field of %s before the press on a button within it', async (_, open) => {
  const page = join(folder, 'inside.html');
  await writeFile(
    page,
    `<!doctype html><style>p { position: relative; width: 300px } input { width: 100% } button { position: absolute; top: 0; right: 0 }
    label input { width: 230px }</style><p><label><a href="#">Search</a> <input></label><button>Go</button></p>
    <p><input type="password" id="key" aria-label="Key"><button role="checkbox" onclick="key.type = 'text'">Show</button></p>
    <script>${TELL_KEYBOARD}</script>`,
  );
  const browser = await open(`file://${page}`);
  const events: HookEvent[] = [];
  const press = async (name: string, type: string) => {
    await restAndPress(await shown(name, type));
    await tells(`In ${name}`);
    await xdotool('sleep', 0.5);
  };
  const type = async (text: string, letters: number) => {
    await xdotool('type', '--delay', 50, text);
    await tells(`${letters} letters`);
  };
  try {
    await shown('Show', 'CheckBox');
    await capture.startClickHook((event) => events.push(event), config);
    await press('Search', 'Edit');
    await type('lamp', 4);
    await press('Search', 'Edit');
    await type('s', 5);
    await press('Go', 'Button');
    await press('Key', 'Edit');
    await type('hunter2', 7);
    await press('Show', 'CheckBox');
    const told = () => events.map(({ element, typedText, secret }) => [element?.label, typedText ?? secret]);
    await eventually(() =>
      expect(told()).toEqual([
        ['Search', false],
        ['Search', false],
        ['Search', 'lamps'],
        ['Go', false],
        ['Key', false],
        ['Key', true],
        ['Show', false],
      ]),
    );
  } finally {
    await capture.stopClickHook(true);
    await closeBrowser(browser);
  }
});

it.each([
  ['Chromium', openBrowser],
  ['Firefox', openFirefox],
])(
  'knows what was typed into fields of %s that refuse letters or are built anew with each',
  async (_, open) => {
    const page = join(folder, 'typed.html');
    await writeFile(
      page,
      `<!doctype html><label id="asked" for="city">City</label> <input id="city" value="An" role="combobox" aria-controls="cities">
    <ul id="cities" role="listbox" hidden><li id="first" role="option">Athens</ul>
    <label for="zip">Zip</label> <input id="zip" maxlength="3"><p id="one"></p><p id="other"></p>
    <script>city.onmousedown = () => {
      cities.hidden = false
      asked.setAttribute('aria-hidden', 'true')
      asked.removeAttribute('for')
      city.placeholder = 'Search'
      city.setAttribute('aria-activedescendant', 'first')
    }
    function build(place, label, type, text) {
      place.innerHTML = '<label>' + label + ' <input></label>'
      const field = place.querySelector('input')
      Object.assign(field, { type: text ? 'text' : type, value: text })
      field.oninput = () => build(place, label, type, field.value).focus()
      return field
    }
    build(one, 'Town', 'text', '')
    build(other, 'Enter your code', 'password', '')
    other.onkeydown = ({ key }) => {
      if (key === 'Enter') build(other, 'Enter your name', 'text', '').focus()
    }
    ${TELL_KEYBOARD}</script>`,
    );
    const browser = await open(`file://${page}`);
    const events: HookEvent[] = [];
    try {
      await clickOn('Zip');
      await capture.startClickHook((event) => events.push(event), config);
      await restAndPress(await shown('City', 'ComboBox'));
      await xdotool('sleep', 1, 'key', 'End', 'BackSpace', 'sleep', 0.2, 'type', 't');
      await tells('2 letters');
      await xdotool('sleep', 0.5, 'key', 'Tab');
      await clickOn('Zip');
      for (const [field, text, letters, key] of [
        ['Zip', '1234', 3, 'Tab'],
        ['Town', 'Rome', 4, 'Tab'],
        ['Enter your code', 'hunter2', 7, 'Return'],
        ['Enter your name', 'Bob', 3, 'Tab'],
      ] as const) {
        await tells(`In ${field}`);
        await xdotool('sleep', 1, 'type', '--delay', 150, text);
        await tells(`${letters} letters`);
        await xdotool('sleep', 0.5, 'key', key);
      }
      const told = () =>
        events.map(({ element, typedText, secret }) => [element?.label, typedText ?? secret]);
      await eventually(() =>
        expect(told()).toEqual([
          ['City', false],
          ['City', 'At'],
          ['Zip', false],
          ['Zip', '123'],
          ['Town', 'Rome'],
          ['Enter your code', true],
          ['Enter your name', 'Bob'],
        ]),
      );
    } finally {
      await capture.stopClickHook(true);
      await closeBrowser(browser);
    }
  },
);

it.each([
  ['a value behind a number', ['No.', 'Value'], ['1', '10 mm'], 5, '10 mm'],
  ['an empty cell', ['Name', 'Size', 'Path'], ['Length', '10 kB', ''], 100, 'Length'],
])('names %s in a list', async (_, columns, row, right, expected) => {
  const list = await openProgram('yad', '--list', ...columns.map((name) => `--column=${name}`), ...row);
  try {
    const { x, y } = await eventually(async () => {
      const [value] = await capture.findElements(row[1]!, 'DataItem', 5, 1500);
      expect(value).toBeDefined();
      return value!.bounds;
    });
    expect((await capture.elementFromPoint({ x: x + right, y: y + 5 }, 10_000))?.label).toBe(expected);
  } finally {
    process.kill(list);
  }
});

it('names the check boxes of a list after their rows', async () => {
  const rows = ['FALSE', '1', 'Apple', 'FALSE', '2', 'Pear'];
  const columns = ['--checklist', '--column=Pick', '--column=No.', '--column=Fruit'];
  const list = await openProgram('yad', '--list', '--title=Fruit', ...columns, ...rows);
  try {
    const pears = await eventually(async () => {
      const found = await capture.findElements('Pear', 'DataItem', 5, 1500);
      expect(found).toHaveLength(2);
      return found;
    });
    const labels = pears.map(async ({ bounds: { x, y } }) =>
      capture.elementFromPoint({ x: x + 5, y: y + 5 }, 10_000),
    );
    expect(await Promise.all(labels)).toMatchObject([{ label: 'Pear' }, { label: 'Pear' }]);
  } finally {
    process.kill(list);
  }
});

it('finds the texts of a window and where they stand', async () => {
  await clickOn('Town');
  await xdotool('key', 'ctrl+a', 'type', 'Paris');
  const window = await capture.windowFromPoint({ x: 300, y: 200 });
  const query = { window: window!.handle, point: { x: 300, y: 200 }, timeoutMs: 1500 };
  await eventually(async () => {
    const texts = await capture.visibleText(query);
    expect(texts).toEqual(expect.arrayContaining(['Save file', 'Town', 'Paris']));
    expect(texts.join()).not.toContain('hunter');
  });

  const [paris, save] = await capture.findTextBounds({
    ...query,
    texts: ['Paris', 'Save file'],
    allControls: true,
  });
  const field = await shown('Town', 'Edit');
  expect(paris).toHaveLength(1);
  expect(paris![0]!.width).toBeLessThan(field.bounds.width / 4);
  expect(paris![0]!.x).toBeGreaterThanOrEqual(field.bounds.x);
  expect(save!.length).toBeGreaterThan(0);
  expect(await capture.findTextBounds({ ...query, texts: ['Save file'] })).toEqual([[]]);
});

it('reads the text of a picture, dark or light', async () => {
  const path = join(folder, 'text.png');
  const text = (x: number, y: number, fill: string, words: string) =>
    `<text x="${x}" y="${y}" fill="${fill}" font-family="sans-serif" font-size="14">${words}</text>`;
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="200">
    <rect width="600" height="200" fill="#fff"/><rect width="600" height="60" fill="#1e293b"/>
    ${text(20, 35, '#cbd5e1', 'Dashboard')}${text(300, 120, '#777', 'Card 4111 1111 1111 1111')}</svg>`;
  await sharp(Buffer.from(drawing)).png().toFile(path);

  const result = await capture.recognizeText(path, true);
  expect(result).toMatchObject({ width: 600, height: 200 });
  expect(result.extraLines?.length).toBeGreaterThan(0);
  expect(result.lines.map((line) => line.text.replaceAll(' ', ''))).toEqual([
    'Dashboard',
    'Card4111111111111111',
  ]);
  const card = result.lines[1]!.words[0]!;
  expect(Math.abs(card.x - 300)).toBeLessThan(5);
  expect(Math.abs(card.y + card.height - 120)).toBeLessThan(5);
});

it('reads a file again once it holds another picture', async () => {
  const path = join(folder, 'same.png');
  const read = async (word: string) => {
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="60"><rect width="300" height="60" fill="#fff"/>
      <text x="20" y="35" font-family="sans-serif" font-size="20">${word}</text></svg>`;
    await sharp(Buffer.from(drawing)).png().toFile(path);
    return (await capture.recognizeText(path, true)).lines.map(({ text }) => text);
  };
  expect([await read('Dashboard'), await read('Customers')]).toEqual([['Dashboard'], ['Customers']]);
});

it('finds in a picture what became known after it was read', async () => {
  const path = join(folder, 'cut.png');
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="80"><rect width="600" height="80" fill="#fff"/>
    <text x="20" y="35" font-family="sans-serif" font-size="14">jonas.feldt@hillsi</text></svg>`;
  await sharp(Buffer.from(drawing)).png().toFile(path);
  await capture.recognizeText(path, true);
  expect(await capture.recognizeAgain(path)).toBeNull();

  const address = 'jonas.feldt@hillside.example';
  await capture.findTextBounds({ point: { x: 0, y: 0 }, texts: [], others: [address], timeoutMs: 100 });
  const again = await capture.recognizeAgain(path);
  expect(again?.extraLines?.map(({ text }) => text)).toContain(address);
});

it('finds in a picture what was located there only after it was read', async () => {
  await clickOn('Town');
  await xdotool('key', 'ctrl+a', 'type', 'Paris');
  const events: HookEvent[] = [];
  await capture.startClickHook((event) => events.push(event), config);
  await clickOn('Name');
  await eventually(() => expect(events).toHaveLength(1));
  const { id, area, x, y, window } = events[0]!;
  const path = join(folder, 'located.png');
  await capture.takeHookFrame(id, path);
  await capture.stopClickHook(true);
  await capture.recognizeText(path, true);

  const place = { window: window!.handle, point: { x, y }, timeoutMs: 10_000 };
  const [[paris]] = (await capture.findTextBounds({ ...place, texts: ['Paris'], allControls: true })) as [
    PhysicalRect[],
  ];
  const again = await capture.recognizeAgain(path);
  const word = { ...paris!, text: 'Paris', x: paris!.x - area.x, y: paris!.y - area.y };
  expect(again?.extraLines).toContainEqual({ text: 'Paris', words: [word] });
});

it('knows where a text stood that the press takes away', async () => {
  const page = join(folder, 'pages.html');
  const address = 'ada.lovelace@engines.example';
  await writeFile(
    page,
    `<!doctype html><button onclick="customer.textContent = 'Grace Hopper'">Next</button><p id="customer">${address}</p>`,
  );
  const browser = await openBrowser(`file://${page}`);
  const events: HookEvent[] = [];
  try {
    const next = await shown('Next', 'Button');
    const [x, y] = centerOf(next);
    const query = { point: { x, y }, texts: [address], allControls: true, timeoutMs: 10_000 };
    const before = await capture.findTextBounds(query);
    expect(before).toEqual([[expect.anything()]]);
    await capture.startClickHook((event) => events.push(event), { ...config, hiddenKinds: ['email'] });
    await restAndPress(next);
    await shown('Grace Hopper', 'Text');
    await eventually(() => expect(events).toHaveLength(1));
    const window = events[0]!.window!.handle;
    await capture.takeHookFrame(events[0]!.id, join(folder, 'pressed.png'));
    expect(await capture.visibleText({ ...query, window })).toContain(address);
    // A busy computer tells the place a moment later.
    await eventually(async () => expect(await capture.findTextBounds({ ...query, window })).toEqual(before));
  } finally {
    await capture.stopClickHook(true);
    await closeBrowser(browser);
  }
});

it('speaks with the voices of the computer', async () => {
  const voices = await capture.listVoices();
  const german = voices.find((voice) => voice.language === 'de')!;
  const [normal, fast] = await Promise.all([
    capture.synthesizeSpeech('-v Guten Tag zusammen', german.id, 1),
    capture.synthesizeSpeech('-v Guten Tag zusammen', '', 2),
  ]);
  const header = Buffer.from(normal.buffer, normal.byteOffset);
  expect(header.toString('latin1', 0, 4)).toBe('RIFF');
  expect(header.readUInt32LE(4)).toBe(normal.length - 8);
  expect(fast.length).toBeLessThan(normal.length);
});
