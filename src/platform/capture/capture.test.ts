import { execFile } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import sharp from 'sharp';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { startSessionBus, startVirtualDisplay } from '../../../scripts/lib/session.mjs';
import { eventually } from '../../../test/support/eventually';
import { buildProgram } from '../../../test/support/program';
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
  await eventually(async () => expect(await find('Save file', 'Button')).toBeDefined());
}, 60_000);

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
  elementTimeoutMs: 1500,
  captureTyping: true,
};

/** From a shell that ends at once: the module leaves out what this process has started itself. */
async function openProgram(...command: string[]): Promise<number> {
  const { stdout } = await run('sh', ['-c', '"$@" >/dev/null 2>&1 & echo $!', 'sh', ...command]);
  return Number(stdout);
}

const xdotool = (...args: (string | number)[]) => run('xdotool', args.map(String));

async function find(name: string, type: string): Promise<NativeElement> {
  const [element] = await capture.findElements(name, type, 5, 5000);
  return element!;
}

const centerOf = ({ bounds }: NativeElement) =>
  [bounds.x + Math.round(bounds.width / 2), bounds.y + Math.round(bounds.height / 2)] as const;

async function clickOn(name: string, type = 'Edit', button = 1) {
  await xdotool('mousemove', ...centerOf(await find(name, type)), 'click', button);
}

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
    const town = await find('Town', 'Edit');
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
    const leave = await eventually(async () => {
      const button = await find('Leave', 'Button');
      expect(button).toBeDefined();
      return button;
    });
    await watch();
    // The name is asked for while the pointer rests: after the click nobody is left to tell it.
    await xdotool('mousemove', ...centerOf(leave), 'sleep', 2, 'click', 1);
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
      await eventually(async () => expect(await find('Count', 'Spinner')).toBeDefined());
      await watch({ preCapture: false });
      await clickOn('Count', 'Spinner');
      await xdotool('key', 'ctrl+a', 'type', '5');
      const { x, y, width, height } = (await find('Count', 'Spinner')).bounds;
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
    const town = centerOf(await find('Town', 'Edit'));
    await watch();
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

function openBrowser(address: string, width = 500, mode = '--app='): Promise<number> {
  const options = ['--no-sandbox', '--test-type', '--no-first-run', '--password-store=basic'];
  const place = [
    `--window-position=${Math.min(900, 1590 - width)},20`,
    `--window-size=${width},940`,
    `--user-data-dir=${folder}/browser`,
  ];
  return openProgram('/usr/bin/chromium', ...options, ...place, mode + address);
}

/** It writes its profile until it is gone. */
async function closeBrowser(pid: number): Promise<void> {
  process.kill(pid);
  await eventually(() => expect(() => process.kill(pid, 0)).toThrow());
}

it('names what is seen on a web page, not what lies below or is hidden in it', async () => {
  const page = join(folder, 'page.html');
  await writeFile(
    page,
    `<style>[role=menu] { position: absolute; background: white; padding: 9px }</style>
    <div role="menu"><div role="menuitem" style="padding: 0 20px">Export list</div></div>
    <button style="width: 300px; height: 60px">Covered</button>
    <p><select aria-label="Category" style="width: 200px"><option>Travel<option>Meals</select></p>
    <p><label><input type="checkbox"> I have a receipt</label></p>
    <p><label><input type="checkbox"> Stay signed in<br><small>Not on shared computers</small></label></p>
    <ul style="margin: 0; list-style: none"><li title="Explains it"><label><input type="checkbox"> Pay later</label></ul>
    <label style="display: flex"><input type="checkbox">Train</label>
    <label style="display: flex"><input type="checkbox">Hotel</label>
    <div onclick="0"><button>Add note</button>
    <span contenteditable>${'<blockquote style="display: inline; margin: 0">'.repeat(12)}See you at noon</span></div>
    <p><a href="#" style="display: block"><b style="display: block">Basic plan</b>5 users</a></p>
    Town <input size="9" value="Paris"> <span style="position: relative"><input id="topic" size="9">
    <i style="position: absolute; left: 9px">Topic</i></span><br>
    <label for="mail">Mail</label> <input id="mail"><br><label for="mail">Only for receipts</label><br>
    <div><label>Street</label> <input placeholder="Enter street"></div>
    <ul style="margin: 0"><li>Ada: Hello<li>Bob: Hi</ul><div><input placeholder="Write to Bob"></div>
    <button>Filters <b style="background: red; color: white">2</b></button>
    <a href="#" style="position: relative"><b style="position: absolute; left: 0">New</b><svg role="img" width="40" height="20"></svg> Shoes</a>
    <button>Drafts <small>3</small></button> <label>Guests</label> <input size="9" aria-label="Chips input.">
    <div><label>Day &amp; time</label> <input size="9" aria-label="Day and time">
    <span role="group"><button aria-label="home Start" style="width: 60px; height: 20px"></button>
    <i role="img" class="material-icons" aria-label="home" style="display: inline-block; width: 9px; height: 9px"></i></span></div>
    <button id="sort" aria-haspopup="listbox" aria-label="Sort by" aria-labelledby="sort date"><i id="date">Date</i></button>
    <table><tr><th>Server<td><input title="host[:port]"><tr><th>Cost centre *<td><input size="9"><button title="Refresh list">↻</button></table>
    <label><input type="radio"> <span>Team<span style="display: block">Up to ten people</span></span></label>
    <div><label>Message</label><div role="toolbar"><button>Bold</button><button>Italic</button></div>
    <div role="textbox" contenteditable style="height: 60px"></div></div>
    <input id="pin" type="password" aria-label="PIN" value="4711">
    <button onclick="pin.type = 'text'; onclick = () => { pin.outerHTML = '<input aria-label=PIN size=24>' }">Reveal</button>
    <span contenteditable aria-label="Reply">Hi</span>
    <div style="position: fixed; right: 0; bottom: 0; width: 150px">
    <div style="display: flex; align-items: center"><div>Alerts<br><small>Once a day</small></div><select></select></div>
    <div onclick="0"><dl style="margin: 0"><dt>Downloads</dl><dl style="margin: 0"><dt>Bandwidth</dl></div>
    <label style="display: block"><input type="radio" aria-label="Rectangle"> <small>2</small></label>
    <div><input type="radio" name="scale">2×</div>
    <input type="checkbox" id="beta" aria-label="Beta versions" style="position: absolute; opacity: 0">
    <label for="beta" style="display: block; width: 50px; height: 24px; background: silver"></label>
    <div onclick="0" style="padding: 4px"><div style="font-weight: 600">Starter</div><div>Five people</div><div>Help by mail</div></div>
    <div onclick="0"><div>Prices</div><div>About us</div></div>
    <div><label>Font</label> <span tabindex="0" style="display: inline-block; width: 90px"><span>Roboto</span>
    <ul style="position: absolute; opacity: 0; pointer-events: none"><li>Roboto</ul></span></div>
    <button aria-label="User menu">AL</button>
    <button><img src="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'/>" width="20" height="20"></button>
    <button aria-label="Messages (3)">3</button><button aria-label="Page 2 of 9">2</button></div>`,
  );
  const browser = await openBrowser(`file://${page}?password=hunter2`);
  try {
    const receipt = await eventually(async () => {
      const box = await find('I have a receipt', 'CheckBox');
      expect(box).toBeDefined();
      return box;
    });
    const at = async ([x, y]: readonly [number, number]) => {
      const found = await capture.elementFromPoint({ x, y }, 10_000);
      return found && [found.controlType, found.label];
    };
    const middle = async (name: string, type: string) => at(centerOf(await find(name, type)));
    await eventually(async () =>
      expect(await middle('Export list', 'MenuItem')).toEqual(['MenuItem', 'Export list']),
    );
    expect(await middle('Category', 'ComboBox')).toEqual(['ComboBox', 'Category']);
    // The chosen entry of a closed list is told as showing.
    expect(await find('Travel', 'MenuItem')).toBeUndefined();
    // Entries are told only as wide as their texts.
    await clickOn('Category', 'ComboBox');
    await eventually(async () => expect(await find('Travel', 'MenuItem')).toBeDefined());
    const { bounds: field } = await find('Category', 'ComboBox');
    const meals = [field.x + field.width - 15, field.y + field.height + 36] as const;
    await eventually(async () => expect(await at(meals)).toEqual(['MenuItem', 'Meals']));
    await xdotool('key', 'Escape');
    const [x, y] = centerOf(receipt);
    await eventually(async () => expect(await at([x + 60, y])).toEqual(['CheckBox', 'I have a receipt']));
    expect(await at([x + 300, y])).not.toContain('I have a receipt');
    const [later, list] = centerOf(await find('Pay later', 'CheckBox'));
    expect(await at([later + 40, list])).toEqual(['CheckBox', 'Pay later']);
    // What only explains a control is no part of its name.
    expect(await middle('Stay signed in', 'CheckBox')).toEqual(['CheckBox', 'Stay signed in']);
    const [left, hotel] = centerOf(await find('Hotel', 'CheckBox'));
    expect(await at([left + 25, hotel - 6])).toEqual(['CheckBox', 'Hotel']);
    expect(await middle('Basic plan', 'Hyperlink')).toEqual(['Hyperlink', 'Basic plan']);
    expect(await middle('Town', 'Edit')).toEqual(['Edit', 'Town']);
    const [town, first] = centerOf(await find('Town', 'Edit'));
    expect(await at([town + 125, first])).toEqual(['Edit', 'Topic']);
    expect(await middle('Mail', 'Edit')).toEqual(['Edit', 'Mail']);
    expect(await middle('Street', 'Edit')).toEqual(['Edit', 'Street']);
    expect(await middle('Cost centre', 'Edit')).toEqual(['Edit', 'Cost centre']);
    expect(await middle('Filters', 'Button')).toEqual(['Button', 'Filters']);
    expect(await middle('New Shoes', 'Hyperlink')).toEqual(['Hyperlink', 'Shoes']);
    expect(await middle('Drafts', 'Button')).toEqual(['Button', 'Drafts']);
    expect(await middle('Sort by Date', 'Button')).toEqual(['Button', 'Sort by']);
    expect(await middle('home Start', 'Button')).toEqual(['Button', 'Start']);
    expect(await middle('Day and time', 'Edit')).toEqual(['Edit', 'Day & time']);
    expect(await middle('Chips input.', 'Edit')).toEqual(['Edit', 'Guests']);
    expect(await middle('host[:port]', 'Edit')).toEqual(['Edit', 'Server']);
    expect(await middle('Refresh list', 'Button')).toEqual(['Button', 'Refresh list']);
    expect(await middle('Team', 'RadioButton')).toEqual(['RadioButton', 'Team']);
    expect(await middle('Message', 'Edit')).toEqual(['Edit', 'Message']);
    expect(await middle('Reply', 'Edit')).toEqual(['Edit', 'Reply']);
    expect(await middle('Alerts', 'ComboBox')).toEqual(['ComboBox', 'Alerts']);
    const [tool, corner] = centerOf(await find('Rectangle', 'RadioButton'));
    expect(await at([tool + 15, corner])).toEqual(['RadioButton', 'Rectangle']);
    expect(await at([tool + 15, corner - 20])).toEqual(['Pane', 'Bandwidth']);
    expect(await at([tool, corner + 20])).toEqual(['RadioButton', '2×']);
    const [beta, drawn] = centerOf(await find('Beta versions', 'CheckBox'));
    expect(await at([beta + 30, drawn + 5])).toEqual(['CheckBox', 'Beta versions']);
    const [card, cardTitle] = centerOf(await find('Starter', 'Text'));
    expect(await at([card, cardTitle + 18])).toEqual(['Group', 'Starter']);
    expect(await middle('About us', 'Text')).toEqual(['Group', 'About us']);
    expect((await at(centerOf(await find('Roboto', 'Text'))))?.[1]).toBe('Font');
    const [menu, icons] = centerOf(await find('User menu', 'Button'));
    expect(await at([menu, icons])).toEqual(['Button', 'User menu']);
    expect(await at([menu + 40, icons])).toEqual(['Button', '']);
    expect(await middle('Messages (3)', 'Button')).toEqual(['Button', 'Messages (3)']);
    expect(await middle('Page 2 of 9', 'Button')).toEqual(['Button', '2']);
    // What somebody wrote names neither its field nor what stands around.
    expect(await middle('Write to Bob', 'Edit')).toEqual(['Edit', 'Write to Bob']);
    const [note, line] = centerOf(await find('Add note', 'Button'));
    expect(await at([note + 80, line])).toEqual(['Edit', '']);
    expect(await at([note + 350, line])).toEqual(['Group', 'Add note']);

    const { bounds } = await find('PIN', 'Edit');
    const { handle, title } = (await capture.windowFromPoint(bounds))!;
    // A page without a title is named after its address.
    expect(title).toMatch(/\?password=$/);
    const passwords = () => capture.shownPasswords(handle, 1500);
    expect(await passwords()).toEqual([]);
    await clickOn('Reveal', 'Button');
    await eventually(async () => expect(await passwords()).toEqual([bounds]));
    // Some pages have a field of its own for that.
    await clickOn('Reveal', 'Button');
    await eventually(async () => expect((await passwords())[0]?.width).toBeGreaterThan(bounds.width));
  } finally {
    await closeBrowser(browser);
  }
}, 60_000);

type Form = readonly [name: string, type: string, html: string];

/** Opens a page with all these forms, and expects their names before anything else is tried in it. */
async function withForms(forms: readonly Form[], act?: () => Promise<void>) {
  const page = join(folder, 'forms.html');
  const parts = forms.map(([, , html]) => `<section style="padding: 5px 9px">${html}</section>`);
  await writeFile(
    page,
    `<!doctype html><title>Forms</title><style>body { columns: 5; column-gap: 0 } section { break-inside: avoid }</style>${parts.join('')}`,
  );
  const browser = await openBrowser(`file://${page}`, 1150);
  try {
    for (const [name, type] of forms)
      await eventually(async () => expect((await find(name, type))?.label, name).toBe(name));
    await act?.();
  } finally {
    await closeBrowser(browser);
  }
}

it('names the fields of web forms as they are laid out', async () => {
  const row = 'display: flex; justify-content: space-between; align-items: center';
  const forms: Form[] = [
    [
      'Notes',
      'Edit',
      '<fieldset><legend>Notes</legend><a href="#">Preview</a><p><textarea></textarea></fieldset>',
    ],
    [
      'Amount',
      'Edit',
      `<table><tr><th>Item<th>Amount<th>Price
      <tr><td>Tea<td><button>-</button><input size="2"><button>+</button><td>3 €</table>`,
    ],
    ['Path', 'Edit', '<label>Path <input size="9"> <small>Optional</small></label>'],
    ['Link', 'Edit', '<label>https:// <input size="9" placeholder="Link"></label>'],
    [
      'Birthplace',
      'Edit',
      '<fieldset><legend>Birthplace</legend><input size="9" placeholder="Type here"></fieldset>',
    ],
    ['First name', 'Edit', 'First name <input size="9" placeholder="John">'],
    ['Phone', 'Edit', '<div>Phone</div><select><option>+49</select> <input size="9">'],
    ['Due date', 'Button', '<label>Due date <button aria-haspopup="dialog">12 May</button></label>'],
    [
      'Weekly report',
      'CheckBox',
      `<div style="${row}; line-height: 24px">
      <div><div>Weekly report</div><div>By mail</div></div><input type="checkbox"></div>`,
    ],
    ['Currency', 'Button', '<div>Currency</div><button aria-haspopup="listbox">Euro</button>'],
    [
      'Rooms',
      'Spinner',
      '<div>Floors</div><input type="number" placeholder="One"><div>Rooms</div><input type="number" placeholder="Five">',
    ],
    [
      'Height',
      'Spinner',
      '<div>Size</div><input type="number" style="width: 30px" title="Width"> <input type="number" title="Height">',
    ],
    ['Next item', 'Spinner', '<ul style="margin: 0"><li>Milk</ul><input type="number" title="Next item">'],
    [
      'Year',
      'Spinner',
      '<div style="display: flex; gap: 9px"><i>By day</i><i>By year</i></div><input type="number" title="Year">',
    ],
    [
      'Boxes',
      'Spinner',
      '<table><tr><td>Tea<td><input type="number" title="Boxes"><td><input type="number" title="Bags"></table>',
    ],
    ['Lowest', 'Spinner', '<table><tr><td>price<td>real<td><input type="number" title="Lowest"></table>'],
    ['Write to Ada', 'Edit', '<div>Hello</div><div>See you</div><input placeholder="Write to Ada">'],
    [
      'Given name',
      'Edit',
      '<div>Your details</div><input placeholder="Given name"> <input placeholder="Family name">',
    ],
    [
      'Nickname',
      'Edit',
      '<input value="a"><div style="margin-bottom: 8px">Too short</div><input placeholder="Nickname">',
    ],
    [
      'Project',
      'Edit',
      '<b style="display: block">Project</b><small style="display: block">Seen by all</small><input style="font: inherit">',
    ],
    ['Start', 'Edit', '<label>Start</label> <input size="9" aria-label="Date picker">'],
    ['Pago Pago', 'CheckBox', '<label><input type="checkbox"> Pago Pago</label>'],
    ['Birthplace', 'Edit', '<label>Birthplace <input size="9"> <button>Show</button></label>'],
    [
      'Least',
      'Edit',
      '<div>Price</div><input size="5" placeholder="Least"> – <input size="5" placeholder="Most">',
    ],
    ['Photo', 'Button', '<label>Photo <input type="file" style="width: 90px"></label>'],
    ['Volume', 'Slider', '<div>Volume: 40 %</div><input type="range">'],
    [
      'Quiet hours',
      'Text',
      `<label title="Settings" style="display: inline-block; width: 40px; height: 20px">
      <input type="checkbox" style="display: none"></label> Quiet hours`,
    ],
    ['Town', 'Edit', '<input value="a"><div style="color: #c00">Too short</div><input placeholder="Town">'],
    [
      'Look for mail every',
      'Spinner',
      `<input type="checkbox" id="look" aria-label="Look for mail every">
      <input type="number" aria-labelledby="look unit"> <span id="unit">minutes</span>`,
    ],
    [
      'Grace Hopper',
      'ListItem',
      '<div role="listbox"><div role="option"><div>GH</div><div>Grace Hopper</div></div></div>',
    ],
    [
      'Heading',
      'Edit',
      `<label for="none" style="${row}">Heading <button>More</button></label><div><input title="node.heading"></div>`,
    ],
    ['Sort', 'Button', '3 selected <button aria-haspopup="listbox">&#8203;Sort</button>'],
    ['Voucher', 'Edit', '<p>Your order:</p><input size="9" placeholder="Voucher"> <button>Apply</button>'],
    ['Channel', 'Edit', '<input title="The name of a channel may not have blanks" placeholder="Channel">'],
    ['Add a comment', 'Edit', '<div>Grace</div><input placeholder="Add a comment"><input type="number">'],
    [
      'Help',
      'Button',
      '<span aria-label="Help" style="display: inline-block"><button style="width: 30px; height: 30px"></button></span>',
    ],
    [
      'Reports',
      'Button',
      '<button style="display: flex; gap: 12px"><small style="background: #a00; color: #fff">New</small> <b>Reports</b></button>',
    ],
    [
      'Plan trip',
      'Button',
      '<button><div><small style="background: #a00; color: #fff">In Progress</small></div><div>Plan trip</div></button>',
    ],
    [
      'Fax',
      'Edit',
      '<fieldset><legend>Contact</legend>Fax <input size="9"><br>Phone <input size="9"></fieldset>',
    ],
    [
      'First step',
      'Button',
      '<div style="width: 70px; text-align: center"><button style="height: 50px"></button><div>First step</div></div>',
    ],
    [
      'Frames per second',
      'Edit',
      '<table><tr><td>Frames per second (<a href="#">?</a>)<td><input size="2"></table>',
    ],
    [
      'Analysis',
      'CheckBox',
      '<table><tr><td>Analysis<td><input type="checkbox"><div>Takes a while</div></table>',
    ],
    [
      'News',
      'CheckBox',
      `<div style="${row}"><div><h3 style="margin: 0">News</h3><p style="margin: 0 0 16px">Once a week</p></div>
      <div><input type="checkbox"></div></div>`,
    ],
    [
      'Remark',
      'Edit',
      '<label style="display: block">Remark <button style="float: right">Help</button></label><textarea></textarea>',
    ],
    [
      'Last name',
      'Edit',
      `<div>Other names</div><input style="display: block"><div style="color: #777">As in your passport</div>
      <input placeholder="Last name">`,
    ],
    ['Nickname', 'Edit', '<h3 style="margin: 0">Sign up</h3><label>Nickname</label><br><input>'],
    ['Ink', 'ComboBox', `<div style="${row}; gap: 110px">Ink<select><option>Black</select></div>`],
    [
      'Choose a language',
      'ComboBox',
      `<header style="${row}">Northwind<select><option>Choose a language</select></header>`,
    ],
    ['Answer', 'Edit', '<div>See you at the station</div><input title="Answer">'],
    ['Reply', 'Edit', '<p style="margin: 0"><b>Ada:</b> see you!</p><input title="Reply">'],
    ['Pink', 'RadioButton', 'Pink <input type="radio"> Grey <input type="radio">'],
    ['npm install', 'Text', '<label>Code</label><pre tabindex="0" style="margin: 4px 0">npm install</pre>'],
    [
      'Editor: Font Size',
      'Spinner',
      `<b>Editor: Font Size</b><div>Of the <a href="#">code</a>.</div>
      <input type="number" aria-label="editor.fontSize">`,
    ],
    [
      'Save',
      'Button',
      `<button>Save<span style="position: absolute; width: 1px; height: 1px; margin: -1px; overflow: hidden;
      clip: rect(0, 0, 0, 0); white-space: nowrap"> the file</span></button>`,
    ],
    [
      'Sort by',
      'ComboBox',
      `<div><div style="${row}; gap: 120px">All teas<select><option>Sort by</select></div>
      <div style="height: 150px">Assam</div></div>`,
    ],
    ['2', 'ListItem', '<ul><li onclick="0" style="width: 24px"><a>2</a></ul>'],
    [
      'Code word',
      'Edit',
      '<h4 style="margin: 0">Sign up</h4><input title="Code word" style="display: block"><input title="Again">',
    ],
    [
      'Queue',
      'ComboBox',
      '<table><tr><td>Queue<td><select><option>Files</select> State <select><option>New</select></table>',
    ],
    [
      'Guests',
      'Button',
      `<button id="guests" aria-haspopup="dialog" aria-labelledby="of guests">2 people</button><span id="of">Guests</span>`,
    ],
    ['Minutes', 'Edit', 'Lifetime <input size="3"> hours <input size="3" title="Minutes">'],
    ['Depth', 'Edit', 'Breadth <input size="3"> px Depth <input size="3" title="Depth">'],
    [
      'Order',
      'Button',
      `<span id="order">Order</span> <button id="by" aria-haspopup="listbox" aria-labelledby="order by">Cheapest</button>`,
    ],
    [
      'Basket',
      'Button',
      '<button title="Basket"><svg width="20" height="20"><rect width="9" height="9" /></svg><b>2</b></button>',
    ],
    [
      'Search teas',
      'Edit',
      `<div style="${row}"><b style="font-size: 20px">Northwind</b><input size="9" title="Search teas"></div>`,
    ],
    ['Village', 'Edit', '<div style="font-size: 18px">Village <input size="9"></div>'],
    [
      'Flat / block',
      'Edit',
      `<table><tr><td>Town:<td><input size="9"><tr><td>Flat / block:<td><input size="5"> <input size="2">
      <tr><td>Born:<td><input size="9"></table>`,
    ],
    [
      'Tenant',
      'Edit',
      `<table><tr><td><label>Owner</label><td><label>Tenant</label>
      <tr><td><input size="5"><td><input size="5"></table>`,
    ],
    [
      'Mobile',
      'Edit',
      '<label>Mobile</label><div style="display: flex"><div style="padding: 0 12px">+49</div><input size="9"></div>',
    ],
    [
      'Website',
      'Edit',
      '<label>Website</label><div style="display: flex"><div style="padding: 0 12px">https://</div><input size="9"></div>',
    ],
    [
      'Tone',
      'ComboBox',
      `<div style="${row}">Bell<select><option>Loud</select></div><div style="${row}">Tone<select><option>Ding</select></div>
      <div style="height: 150px">Backups</div>`,
    ],
    [
      'Photos',
      'Button',
      `<button style="width: 300px; text-align: left"><h4><div style="float: right">Unshared</div><div>Photos</div></h4></button>`,
    ],
    [
      'Backups',
      'Button',
      '<details><summary>Backups <small style="background: #36c; color: #fff">New</small></summary></details>',
    ],
    [
      'Watch for changes',
      'CheckBox',
      `<label style="position: relative"><input type="checkbox"><span style="position: absolute; left: 0; top: 20px">At once</span>
      <span>Watch for changes</span></label>`,
    ],
    [
      'Organiser',
      'Edit',
      `<div>Organiser</div><input placeholder="Name or e-mail">
      <div style="margin-top: 12px">Seats</div><div style="display: flex"><button style="width: 32px">−</button><input value="4"></div>`,
    ],
    [
      'Middle name',
      'Edit',
      `<div style="position: relative"><input value="Ada" style="height: 40px">
      <span style="position: absolute; left: 3px; top: 2px; font-size: 10px">Middle name</span></div>`,
    ],
  ];
  // Each search looks through the whole page.
  for (let from = 0; from < forms.length; from += 30) await withForms(forms.slice(from, from + 30));
}, 120_000);

it('names what a click beside the text of a web control means', async () => {
  const forms: Form[] = [
    [
      'Timeout',
      'ComboBox',
      `<table><tr><th>Setting<th>Description
      <tr><td>Timeout<td><div>When to give up</div><select><option>Never</select></table>
      <div onclick="0"><a href="#" aria-label="Fonts" title="Opens in a new tab">⧉</a></div>
      <div><div onclick="0"><label>Profile</label></div><div onclick="0"><label>Backups</label></div></div>`,
    ],
    [
      'Category',
      'List',
      `<label>Category</label> <span role="listbox" aria-haspopup="menu" onclick="0">
      <span role="option" style="display: inline-block">None</span></span>`,
    ],
    [
      'Manual',
      'RadioButton',
      `<ul><li><input type="radio" id="manual" style="position: absolute; width: 1px; height: 1px; opacity: 0">
      <label for="manual" style="display: block">Manual</label></ul>`,
    ],
    [
      'Paper',
      'DataItem',
      '<table><tr><th>Order<th>Goods<tr onclick="0"><td><a href="#">No. 7</a><td>Paper</table>',
    ],
    [
      'Show key',
      'Button',
      `<input type="password" id="key" aria-label="Key">
      <button onclick="key.outerHTML = '<input aria-label=Key>'">Show key</button>`,
    ],
    [
      'Sign in to your account',
      'Button',
      '<button style="width: 130px; padding: 0 20px; font-size: 16px; text-align: left">Sign in to <b>your</b> account</button>',
    ],
    [
      'Texas',
      'DataItem',
      `<table role="grid"><tr><td>Texas<td style="width: 40px">1200
      <td><input type="checkbox" style="width: 40px; height: 20px; margin: 0"></table>`,
    ],
    [
      'Mirror',
      'Hyperlink',
      '<label><a href="#">Mirror</a></label> <input size="9"><p style="margin: 0; height: 80px">Asked first</p>',
    ],
    [
      'Car',
      'Edit',
      `<div onclick="0" style="padding: 9px"><input aria-label="Car" size="15">
      <button aria-label="Open" style="height: 20px"></button></div>`,
    ],
    [
      'Port',
      'ComboBox',
      `Options<div style="position: relative"><label id="port" style="position: absolute">Port</label>
      <div id="chosen" role="combobox" tabindex="0" aria-labelledby="port chosen" style="padding-top: 20px">80</div></div>
      <div>Text</div><select><option>Choose style</select>${'<button>B</button>'.repeat(4)}
      <button title="Set up"><svg role="img" aria-label="gear" width="9" height="9"></svg></button>`,
    ],
    [
      'Baud rate',
      'ComboBox',
      `<label>Baud rate</label><div style="position: relative; height: 20px">
      <div style="position: absolute; z-index: 1"><span role="option">115200</span></div>
      <div role="combobox" tabindex="0" style="width: 12px; height: 20px"></div></div>`,
    ],
    [
      'Assam',
      'Text',
      `<div onclick="0" style="display: flex; align-items: end; height: 60px">
      <div style="width: 90px">Assam</div><div style="width: 90px">Oolong</div></div>`,
    ],
    [
      'Fix login',
      'Text',
      '<div onclick="0" style="width: 200px"><small>Bug</small> <small>Backend</small><div>Fix login</div></div>',
    ],
    [
      'Language',
      'List',
      '<div role="listbox" tabindex="0" aria-label="Language"><span>English (UK)</span></div>',
    ],
    [
      'Inbox',
      'Hyperlink',
      '<div style="display: flex; gap: 60px"><a href="#">Inbox</a><span>37</span></div>',
    ],
    [
      'Axis',
      'ComboBox',
      `<div>Axis</div><div role="combobox" tabindex="0" style="width: 90px">
      <div onclick="0" style="display: flex"><div style="flex: 1">Linear</div><i>v</i></div></div>`,
    ],
    [
      'Topics',
      'ComboBox',
      `<label id="topics">Topics</label><div onclick="0" style="display: flex; width: 190px; height: 20px">
      <div style="width: 170px; position: relative"><span>Food <i aria-hidden="true">×</i> <button aria-label="Empty" style="width: 9px"></button></span>
      <input role="combobox" aria-labelledby="topics" style="position: absolute; left: 0; width: 70px; opacity: 0; pointer-events: none"></div>
      <svg role="img" width="9" height="9"></svg></div>`,
    ],
    [
      'Zoom',
      'Slider',
      `<div>Zoom</div><div style="position: relative; height: 12px">
      <div style="position: absolute; top: 4px; width: 190px; height: 4px"></div>
      <div role="slider" tabindex="0" style="position: absolute; left: 60px; width: 12px; height: 12px"></div></div>`,
    ],
    [
      'Take a tour',
      'Button',
      `<button onclick="document.body.insertAdjacentHTML('beforeend', '<div style=&quot;position: fixed; inset: 0&quot;></div>')">Take a tour</button>`,
    ],
    [
      'Add view',
      'Button',
      `<button>Add view</button><div title="Refresh list" style="display: inline-block; width: 24px">
      <div onclick="0"><svg width="24" height="20"></svg></div></div>`,
    ],
    [
      'All news',
      'Hyperlink',
      `<a href="#">All news</a> <a href="#" title="Alarms"><img alt="" width="20" height="20"
      src="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'/>"><b>3</b></a>
      <a href="#"><i title="Letters" style="display: inline-block; width: 20px; height: 20px"></i><b>4</b></a>`,
    ],
    [
      'Groceries',
      'Text',
      `<style>.cells > div { width: 50px; height: 24px; font-size: 10px }</style>
      <div class="cells" style="display: flex"><div>5/12</div><div>Groceries</div><div><input style="width: 40px"></div><div>0.85</div></div>
      <select><option>All shops</select>`,
    ],
  ];
  await withForms(forms, async () => {
    const besideCorner = async (name: string, type: string) => {
      const { x, y } = (await find(name, type)).bounds;
      return (await capture.elementFromPoint({ x: x + 15, y: y + 8 }, 10_000))?.label;
    };
    // The caption of an editor is not that of its tools, and an icon tells less than a tooltip.
    expect((await find('Choose style', 'ComboBox'))?.label).toBe('Choose style');
    expect((await find('Set up', 'Button'))?.label).toBe('Set up');
    // The value of a closed drop-down, and the label that is drawn in place of a box.
    expect(await besideCorner('None', 'ListItem')).toBe('Category');
    expect(await besideCorner('Manual', 'RadioButton')).toBe('Manual');
    expect(await besideCorner('115200', 'Text')).toBe('Baud rate');
    expect(await besideCorner('Linear', 'Text')).toBe('Axis');
    expect(await besideCorner('English (UK)', 'Text')).toBe('Language');
    expect(await besideCorner('Bug', 'Text')).toBe('Fix login');
    // What is chosen stands over the field of its list, and the line of a slider beneath the handle.
    expect(await besideCorner('Food', 'Text')).toBe('Topics');
    const { bounds: food } = await find('Food', 'Text');
    const cross = { x: food.x + food.width + 8, y: food.y + food.height / 2 };
    expect((await capture.elementFromPoint(cross, 10_000))?.label).toBeFalsy();
    const { bounds: zoom } = await find('Zoom', 'Slider');
    const zoomed = { x: zoom.x + 90, y: zoom.y + 6 };
    expect((await capture.elementFromPoint(zoomed, 10_000))?.label).toBe('Zoom');
    // The tooltip of a part around the icon.
    const { bounds: view } = await find('Add view', 'Button');
    const icon = { x: view.x + view.width + 12, y: view.y + 8 };
    expect((await capture.elementFromPoint(icon, 10_000))?.label).toBe('Refresh list');
    // The number beside an icon only counts.
    expect((await find('3', 'Hyperlink'))?.label).toBe('Alarms');
    expect((await find('4', 'Hyperlink'))?.label).toBe('Letters');
    // Neither a value nor another cell of its row names a field.
    const { bounds: groceries } = await find('Groceries', 'Text');
    const unnamed = [
      [55, 8, 'Edit'],
      [105, 5, 'Text'],
      [-40, 34, 'ComboBox'],
    ] as const;
    for (const [right, down, controlType] of unnamed) {
      const point = { x: groceries.x + right, y: groceries.y + down };
      expect(await capture.elementFromPoint(point, 10_000)).toMatchObject({ controlType, label: '' });
    }
    // How much there is behind a link.
    const { bounds: count } = await find('37', 'Text');
    expect((await capture.elementFromPoint({ x: count.x + 3, y: count.y + 5 }, 10_000))?.label).toBeFalsy();
    // One of two tiles whose pictures are not told.
    expect(await besideCorner('Oolong', 'Text')).toBe('Oolong');
    // The row of a table waits for clicks as a whole.
    expect(await besideCorner('Paper', 'DataItem')).toBe('Paper');
    // The frame around a field and its buttons waits for clicks too.
    const { x, y } = (await find('Car', 'Edit')).bounds;
    expect((await capture.elementFromPoint({ x: x - 5, y: y - 5 }, 10_000))?.label).toBe('Car');
    // A column of labels.
    expect(await besideCorner('Backups', 'Text')).toBe('Backups');
    // Nothing else in its row is the caption of a box.
    const texas = (await find('Texas', 'DataItem')).bounds;
    const box = { x: texas.x + texas.width + 60, y: texas.y + 10 };
    expect(await capture.elementFromPoint(box, 10_000)).toMatchObject({ controlType: 'CheckBox', label: '' });
    // A row that tells no more than its link is called as that is, not as its tooltip.
    const { bounds: link } = await find('Fonts', 'Hyperlink');
    expect((await capture.elementFromPoint({ x: link.x + 60, y: link.y + 5 }, 10_000))?.label).toBe('Fonts');
    // The caption of a field can be a link to what explains it.
    const { bounds: mirror } = await find('Mirror', 'Hyperlink');
    const field = { x: mirror.x + mirror.width + 20, y: mirror.y + 5 };
    expect(await capture.elementFromPoint(field, 10_000)).toMatchObject({
      controlType: 'Edit',
      label: 'Mirror',
    });
    // Its text goes on in a second line.
    expect(await besideCorner('Sign in to your account', 'Button')).toBe('Sign in to your account');
    // Whoever points at such a button may be about to let a password show that was never clicked.
    expect(await besideCorner('Show key', 'Button')).toBe('Show key');
    const key = await find('Show key', 'Button');
    const { handle } = (await capture.windowFromPoint(key.bounds))!;
    await clickOn('Show key', 'Button');
    await eventually(async () => expect(await capture.shownPasswords(handle, 1500)).toHaveLength(1));
    // The shade over a page is not the page.
    const tour = await find('Take a tour', 'Button');
    await clickOn('Take a tour', 'Button');
    const [left, top] = centerOf(tour);
    await eventually(async () =>
      expect(await capture.elementFromPoint({ x: left, y: top }, 10_000)).toMatchObject({ label: '' }),
    );
  });
}, 120_000);

it('keeps a web password secret that was let show before it was typed', async () => {
  const page = join(folder, 'shown.html');
  await writeFile(
    page,
    `<!doctype html><p id="one"></p><script>function build(type, word, next) {
      one.innerHTML = '<label for="key">Password ' + word + '</label> <input id="key"> <button>' + word + '</button>'
      one.querySelector('input').type = type
      one.querySelector('button').onclick = () => build(next, 'Hide', next)
    }
    build('password', 'Show', 'text')</script>`,
  );
  const browser = await openBrowser(`file://${page}`);
  const events: HookEvent[] = [];
  try {
    const button = await eventually(async () => centerOf(await find('Show', 'Button')));
    await capture.startClickHook((event) => events.push(event), config);
    await xdotool('mousemove', ...button, 'sleep', 1, 'click', 1, 'sleep', 1);
    await clickOn('Password Hide');
    await xdotool('sleep', 1, 'type', '--delay', 150, 'hunter2');
    await xdotool('sleep', 0.5, 'key', 'Tab');
    await eventually(() => expect(events).toHaveLength(3));
    expect(events[2]).toMatchObject({ kind: 'type', secret: true });
    expect(JSON.stringify(events)).not.toContain('hunter2');
  } finally {
    await capture.stopClickHook(true);
    await closeBrowser(browser);
  }
}, 120_000);

it('tells what was typed into a web field before the press on a button within it', async () => {
  const page = join(folder, 'inside.html');
  await writeFile(
    page,
    `<!doctype html><style>p { position: relative; width: 300px } input { width: 100% } button { position: absolute; top: 0; right: 0 }</style>
    <p><input aria-label="Search"><button>Go</button></p>
    <p><input type="password" id="key" aria-label="Key"><button onclick="key.type = 'text'">Show</button></p>`,
  );
  const browser = await openBrowser(`file://${page}`);
  const events: HookEvent[] = [];
  const press = async (name: string, type: string) =>
    xdotool('mousemove', ...centerOf(await find(name, type)), 'sleep', 1, 'click', 1, 'sleep', 0.5);
  try {
    await eventually(async () => expect(await find('Show', 'Button')).toBeDefined());
    await capture.startClickHook((event) => events.push(event), config);
    await press('Search', 'Edit');
    await xdotool('type', '--delay', 50, 'lamp');
    await press('Search', 'Edit');
    await xdotool('type', '--delay', 50, 's');
    await press('Go', 'Button');
    await press('Key', 'Edit');
    await xdotool('type', '--delay', 50, 'hunter2');
    await press('Show', 'Button');
    await eventually(() => expect(events).toHaveLength(7));
    expect(events.map(({ element, typedText, secret }) => [element?.label, typedText ?? secret])).toEqual([
      ['Search', false],
      ['Search', false],
      ['Search', 'lamps'],
      ['Go', false],
      ['Key', false],
      ['Key', true],
      ['Show', false],
    ]);
  } finally {
    await capture.stopClickHook(true);
    await closeBrowser(browser);
  }
}, 60_000);

it('names what is pressed in web pages after its own words', async () => {
  const parts = [
    ['Start', '<button>Start</button>'],
    [
      'Next Setup',
      '<a href="#" style="display: block"><small style="display: block">Next</small><b>Setup</b></a>',
    ],
    [
      'Switch to dark mode',
      `<input type="radio" id="dark" aria-label="Switch to light mode" style="position: absolute; left: 90px">
      <label for="dark" title="Switch to dark mode" style="display: inline-block; width: 24px; height: 24px"></label>`,
    ],
    [
      'Alerts',
      '<label><input type="checkbox" style="position: absolute; left: 90px"><div>off</div>Alerts</label>',
    ],
    ['', '<a href="#"><img alt="..." width="40" height="40"></a>'],
    [
      '',
      `<div onclick="0" style="padding-left: 40px"><label for="to">Add to</label> <select id="to"><option>Friends</select>
      <button>Save contact</button></div>`,
    ],
    ['src', '<a href="#" style="letter-spacing: -2px"><div>src</div><div>main.ts</div></a>'],
    [
      'Paper',
      '<table style="width: 500px; margin-left: -200px"><tr onclick="0"><td style="width: 190px">No. 7<td>Paper</table>',
    ],
    [
      'More offers',
      '<div style="margin-top: -20px"><label><input type="checkbox"> I like <a href="#">gifts</a></label></div><h4 onclick="0" style="width: 200px">More offers</h4>',
    ],
    [
      'Pencils',
      `<div style="margin-top: -20px"><label>Pens</label></div>
      <div onclick="0" style="width: 200px">Pencils<a href="#" title="Edit" style="float: right">✎</a></div>`,
    ],
    [
      'Search',
      `<button aria-label="Search" style="display: flex"><span aria-hidden="true">Search</span>
      <kbd style="display: flex"><kbd>Ctrl</kbd><kbd>K</kbd></kbd></button>`,
    ],
    ['Type / to search', '<button>Type <kbd style="display: inline-block">/</kbd> to search</button>'],
    ['Home', '<style>.path::after { content: "/" }</style><a href="#" class="path">Home</a>'],
    [
      'Ada Lovelace',
      '<div onclick="0" style="width: 300px">Ada Lovelace &lt;<b>ada@example.com</b>&gt;</div>',
    ],
    [
      'Shop',
      `<label><input type="checkbox" style="position: absolute; left: 90px">
      <span style="font-size: 10px; background: #ccc">Closed</span> Shop</label>`,
    ],
    ['package.json', '(<a href="#">package.json</a>)'],
    ['Assam', '<a href="#"><small>Black tea</small><h4>Assam</h4></a>'],
    ['Pro per month', '<button>Pro <small>per month</small></button>'],
    [
      'Orders',
      `<a href="#" style="display: flex; width: 200px"><span style="flex: 1">Orders</span><span style="position: absolute;
      width: 1px; height: 1px; margin: -1px; overflow: hidden; clip: rect(0, 0, 0, 0)">New</span><span>15</span></a>`,
    ],
    [
      'History',
      `<div role="checkbox" aria-label="History None" aria-describedby="no" style="width: 20px; height: 20px"></div>
      <span id="no">None</span>`,
    ],
    ['', '<button role="switch" aria-label="Close" style="width: 40px; height: 20px"></button>'],
    [
      'Order by',
      `<div style="margin-top: -20px"><label>Order by</label><div style="position: relative; width: 190px">
      <div>Cheapest</div><input role="combobox" style="position: absolute; width: 1px; opacity: 0"></div></div>`,
    ],
    [
      '',
      `<div style="position: relative; width: 70px"><div>Dearest</div>
      <input role="combobox" style="position: absolute; width: 1px; opacity: 0"></div>`,
    ],
    [
      '',
      '<small style="font-size: 4px">Rome</small><button aria-haspopup="listbox" style="width: 40px; height: 20px"></button>',
    ],
    [
      'Owner',
      `<style>.read { position: absolute; width: 1px; height: 1px; margin: -1px; overflow: hidden; white-space: nowrap }</style>
      <a href="#" style="display: flex; align-items: center"><span class="read">Sort column</span><span>Owner</span></a>`,
    ],
    [
      'Row 1',
      `<b id="all" style="position: absolute; top: -20px; left: 90px">All rows</b>
      <div><input type="checkbox" id="one" aria-labelledby="row all" class="read"><label id="row" for="one" style="display: inline-block; width: 20px; height: 20px"><span class="read">Row 1</span></label></div>`,
    ],
    [
      'Upload photo',
      `<div style="margin-top: -20px">Photos</div>
      <label style="position: relative"><input type="file" style="position: absolute; opacity: 0; width: 100px">Upload photo</label>`,
    ],
    [
      'Step 3 Pay',
      '<a href="#"><div>✓</div><div style="font-size: 11px; margin-top: -9px">Step 3</div><div>Pay</div></a>',
    ],
    [
      '',
      '<a href="//a"><img src="data:image/svg+xml,<svg xmlns=\'http://www.w3.org/2000/svg\'/>" width="40" height="40"></a>',
    ],
    [
      'Returns',
      `<div onclick="0" style="width: 200px; margin-top: -20px"><div class="title"><i style="display: inline-block">&#xf0da;</i>
      Delivery</div><div class="title"><i style="display: inline-block">&#xf0da;</i> Returns</div></div>`,
    ],
    ['', '<div role="button" style="width: 200px; height: 600px"><h4>Price list</h4></div>'],
    [
      '',
      `<div onclick="0" style="width: 390px; height: 300px"><div style="padding-left: 40px"><b>Acme</b> <a href="#">Help</a>
      <a href="#">Log out</a></div></div>`,
    ],
    [
      '',
      '<div role="menu" style="width: 200px; padding-left: 40px"><div role="menuitem">Copy</div><div role="menuitem">Cut</div></div>',
    ],
    [
      '',
      `<button style="width: 300px; height: 40px">Buy</button>
      <div role="dialog" style="position: absolute; top: 0; left: 0; padding: 0 0 22px 60px; background: white">New here?</div>`,
    ],
    [
      '',
      '<div onclick="0" style="display: flex; align-items: end; height: 50px"><i>Ants</i><i>Bees</i><i>Cats</i></div>',
    ],
    ['Inbox', '<div onclick="0" style="display: flex"><i>H</i><div>Inbox</div></div>'],
    ['Trash', '<a href="#" style="display: block; width: 200px"><i style="float: right">Today</i>Trash</a>'],
    [
      'Accept these terms, and rules',
      '<a href="#" style="display: block; width: min-content">Accept&nbsp;these&nbsp;<b>terms</b>, and rules</a>',
    ],
    [
      'Rename',
      `<div role="menu" style="position: absolute; z-index: 1"><button role="menuitem" style="width: 90px; height: 30px">
      Rename</button></div><table><tr><th style="width: 90px; height: 30px">Ada</table>`,
    ],
    [
      'Due',
      '<a href="#" style="display: flex; align-items: end"><span class="read">Sort column</span><span>Due</span></a>',
    ],
    ['Address', '<a href="#" style="display: block; height: 18px"><b>1</b><div>Address</div></a>'],
    ['WiFi', '<button role="switch">WiFi</button> Connected'],
    [
      'Bulk actions',
      '<input type="checkbox" aria-label="All" style="width: 5px"> <select><option>Bulk actions<option>Delete</select>',
    ],
    [
      'Oslo',
      '<select multiple size="2" style="width: 200px; text-align: right"><option>Oslo<option>Rome</select>',
    ],
    [
      'Remember me',
      `<div style="margin-left: -172px; white-space: nowrap">Next time on: <label><input type="checkbox"> Remember me</label>
      <label><input type="checkbox"> Send news</label></div>`,
    ],
    [
      'Porto',
      '<table role="presentation"><td style="width: 100px; height: 66px; text-align: right">Porto</table>',
    ],
    [
      'Text Tool',
      '<div onclick="0" title="tools.text"><div title="Text Tool"><svg width="24" height="24"></svg></div></div>',
    ],
    [
      'Search',
      '<div aria-label="Search" style="padding: 8px 3px; width: 22px"><svg width="22" height="22"><circle r="9" /></svg></div>',
    ],
    [
      'Save cards',
      `<div onclick="0" style="width: 300px"><p aria-hidden="true">Save cards</p><p>Pay faster</p>
      <button role="switch" aria-label="Save cards" style="position: absolute; right: 0; top: 9px"></button></div>`,
    ],
    [
      '',
      '<div onclick="0" style="display: flex; gap: 9px; padding-left: 40px"><i>Day</i><i>Week</i><i>Month</i></div>',
    ],
    [
      'Print',
      `<div onclick="0" style="display: flex; flex-flow: row-reverse; justify-content: start; width: fit-content">
      <div>Reply</div><div>Delete</div><div title="Print"><svg width="24" height="24"></svg></div></div>`,
    ],
  ] as const;
  const page = join(folder, 'pressed.html');
  const placeOf = (index: number) => ({ x: (index % 3) * 400, y: Math.floor(index / 3) * 52 });
  const places = parts.map(([, html], index) => {
    const { x, y } = placeOf(index);
    return `<div style="position: absolute; left: ${x}px; top: ${y}px">${html}</div>`;
  });
  await writeFile(page, `<!doctype html><style>* { margin: 0 }</style>${places.join('')}`);
  const browser = await openBrowser(`file://${page}`, 1300, '');
  try {
    const start = await eventually(async () => {
      const button = await find('Start', 'Button');
      expect(button).toBeDefined();
      return button.bounds;
    });
    for (const [index, [name]] of parts.entries()) {
      const { x, y } = placeOf(index);
      const point = { x: start.x + x + 12, y: start.y + y + 10 };
      await eventually(async () =>
        expect((await capture.elementFromPoint(point, 10_000))?.label, name).toBe(name),
      );
    }
    // A button of the browser's own title bar.
    const { bounds: own } = await find('Minimize', 'Button');
    expect((await capture.elementFromPoint({ x: own.x + 9, y: own.y + 9 }, 10_000))?.label).toBe('Minimize');
  } finally {
    await closeBrowser(browser);
  }
}, 60_000);

it('knows what was typed into web fields that refuse letters or are built anew with each', async () => {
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
    }</script>`,
  );
  const browser = await openBrowser(`file://${page}`);
  const events: HookEvent[] = [];
  try {
    await eventually(async () => expect(await find('Zip', 'Edit')).toBeDefined());
    await clickOn('Zip');
    await capture.startClickHook((event) => events.push(event), config);
    await xdotool('mousemove', ...centerOf(await find('City', 'ComboBox')), 'sleep', 1, 'click', 1);
    await xdotool('sleep', 1, 'key', 'BackSpace', 'sleep', 0.2, 'type', 't');
    await xdotool('sleep', 0.5, 'key', 'Tab');
    await clickOn('Zip');
    for (const [text, key] of [
      ['1234', 'Tab'],
      ['Rome', 'Tab'],
      ['hunter2', 'Return'],
      ['Bob', 'Tab'],
    ]) {
      await xdotool('sleep', 1, 'type', '--delay', 150, text!);
      await xdotool('sleep', 0.5, 'key', key!);
    }
    await eventually(() => expect(events).toHaveLength(7));
    expect(events.map(({ element, typedText, secret }) => [element?.label, typedText ?? secret])).toEqual([
      ['City', false],
      ['City', 'At'],
      ['Zip', false],
      ['Zip', '123'],
      ['Town', 'Rome'],
      ['Enter your code', true],
      ['Enter your name', 'Bob'],
    ]);
  } finally {
    await capture.stopClickHook(true);
    await closeBrowser(browser);
  }
}, 60_000);

it.each([
  ['the value of a setting', ['Property', 'Value'], ['Length', '10 mm'], 5, 'Length'],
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
    expect((await capture.elementFromPoint({ x: x + right, y: y + 5 }, 1500))?.label).toBe(expected);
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
      capture.elementFromPoint({ x: x + 5, y: y + 5 }, 1500),
    );
    expect(await Promise.all(labels)).toMatchObject([{ label: 'Pear' }, { label: 'Pear' }]);
  } finally {
    process.kill(list);
  }
});

it('finds the texts of a window and where they stand', async () => {
  const window = await capture.windowFromPoint({ x: 300, y: 200 });
  const query = { window: window!.handle, point: { x: 300, y: 200 }, timeoutMs: 1500 };
  const texts = await capture.visibleText(query);
  expect(texts).toEqual(expect.arrayContaining(['Save file', 'Town', 'Paris']));
  expect(texts.join()).not.toContain('hunter');

  const [paris, save] = await capture.findTextBounds({
    ...query,
    texts: ['Paris', 'Save file'],
    allControls: true,
  });
  const field = await find('Town', 'Edit');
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
