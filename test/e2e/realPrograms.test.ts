import { execFile } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { beforeAll, expect, test, vi } from 'vitest';
import { watchInput } from '../../src/platform/capture/hook/input';
import { enableAccessibility } from '../../src/platform/capture/programs/bus';
import { elementAt } from '../../src/platform/capture/programs/element';
import { findElements } from '../../src/platform/capture/programs/findElements';
import { boundsOfTexts, textsIn } from '../../src/platform/capture/programs/texts';
import { Recognition } from '../../src/platform/capture/reading/recognition';
import { centerOf } from '../../src/platform/capture/rects';
import { patchAround, wasCovered } from '../../src/platform/capture/screen/controlFace';
import { patchOf } from '../../src/platform/capture/screen/patch';
import type { Pictured } from '../../src/platform/capture/screen/pictured';
import { blankPixels } from '../../src/platform/capture/screen/pixels';
import { activeWindow } from '../../src/platform/capture/screen/windows';
import { Typing } from '../../src/platform/capture/typing/typing';
import type { PhysicalRect } from '../../src/platform/types';
import { connectX11 } from '../../src/platform/x11/connection';
import { covers, growRect } from '../../src/shared/rects';
import { findSensitiveAreas } from '../../src/shared/sensitive/textAreas';
import { Desktop, whenFileEnds } from './desktop';

/** The capture module against programs that people use, with documents too large to be read whole. */

const run = promisify(execFile);
const PATIENT = { timeout: 30_000, interval: 300 };
/** LibreOffice's first start, with a new profile, takes more than half a minute on a busy machine. */
const STARTING = { ...PATIENT, timeout: 120_000 };
const LIMIT_MS = 10_000;
const ODF = 'urn:oasis:names:tc:opendocument:xmlns:';
const BROWSER_FLAGS = [
  '--no-sandbox',
  '--test-type',
  '--no-first-run',
  '--password-store=basic',
  '--proxy-server=127.0.0.1:9',
];
let desktop: Desktop;

vi.setConfig({ testTimeout: 240_000 });

beforeAll(async () => {
  desktop = await Desktop.start();
  await enableAccessibility();
});

function file(name: string, content: string): string {
  const path = join(desktop.folder, name);
  writeFileSync(path, content);
  return path;
}

/** From a shell that ends at once: the module leaves out what this process has started itself. */
async function open(title: string, ...command: string[]) {
  const script = 'setsid "$@" >/dev/null 2>&1 & echo $!';
  const { stdout } = await run('sh', ['-c', script, 'sh', ...command], { env: desktop.env });
  whenFileEnds(() => process.kill(-Number(stdout), 'SIGKILL'));
  return vi.waitFor(async () => {
    const window = await activeWindow(await connectX11());
    expect(window?.title).toContain(title);
    return window!;
  }, STARTING);
}

const find = (name: string, type: string) =>
  vi.waitFor(async () => {
    const [found] = await findElements(name, type, 5, LIMIT_MS);
    expect(found).toBeDefined();
    return found!;
  }, PATIENT);

test('a spreadsheet tells its visible cells and goes on answering', async () => {
  const address = 'ada.lovelace@engines.acme.io';
  const linked = 'charles.babbage@engines.acme.io';
  const sheet = file(
    'people.fods',
    `<?xml version="1.0"?><office:document xmlns:office="${ODF}office:1.0" xmlns:table="${ODF}table:1.0"
      xmlns:text="${ODF}text:1.0" xmlns:xlink="http://www.w3.org/1999/xlink"
      office:mimetype="application/vnd.oasis.opendocument.spreadsheet">
      <office:body><office:spreadsheet><table:table><table:table-row>
      <table:table-cell office:value-type="string"><text:p>${address}</text:p></table:table-cell>
      </table:table-row><table:table-row><table:table-cell office:value-type="string"><text:p>
      <text:a xlink:href="mailto:${linked}">${linked}</text:a></text:p></table:table-cell>
      <table:table-cell office:value-type="string"><text:p>Beside</text:p></table:table-cell>
      </table:table-row></table:table></office:spreadsheet></office:body></office:document>`,
  );
  const profile = `-env:UserInstallation=file://${desktop.folder}/office`;
  const office = ['env', 'SAL_USE_VCLPLUGIN=gtk3', 'localc', profile, '--norestore', '--nologo', sheet];
  await open('people', ...office);
  const cell = await find('A1', 'DataItem');
  const window = (await activeWindow(await connectX11()))!;
  expect(await textsIn(window, LIMIT_MS)).toContain(address);
  const [places] = await boundsOfTexts(window, [address], false, LIMIT_MS);
  // It runs on over the empty cells beside it.
  expect(places).toMatchObject([{ x: expect.closeTo(cell.bounds.x, -1) }]);
  expect(places![0]!.width).toBeGreaterThan(1.5 * cell.bounds.width);
  // A link, which counts as one letter, ends at the text beside it.
  const [[link]] = (await boundsOfTexts(window, [linked], false, LIMIT_MS)) as [PhysicalRect[]];
  expect(link!.width).toBeCloseTo(cell.bounds.width, -1);

  // A real click proves that the cell is where the module says.
  await desktop.click(centerOf((await find('B3', 'DataItem')).bounds));
  let onLeft = () => {};
  const typing = new Typing(
    async () => activeWindow(await connectX11()),
    () => onLeft(),
  );
  whenFileEnds(() => typing.stop());
  await typing.watch();
  const unwatch = await watchInput((event) => {
    if (event.kind === 'key') typing.key(event);
    else typing.click();
  });
  whenFileEnds(unwatch);
  await vi.waitFor(() => expect(typing.bounds).not.toBeNull(), PATIENT);
  /** Enter commits a cell, whose text then tells what was typed. */
  const enter = async (text: string) => {
    await desktop.xdotool('type', '--delay', '100', text);
    await desktop.press('Return');
    return typing.end('enter', false);
  };
  const typed = enter('here');
  await vi.waitFor(async () => expect(await textsIn(window, LIMIT_MS)).toContain('here'), PATIENT);
  expect(await typed).toMatchObject({ typedText: 'here', field: { element: { label: 'B3' } } });
  const { bounds } = await find('B3', 'DataItem');
  await vi.waitFor(async () => {
    const [typed] = await boundsOfTexts(window, ['here'], false, LIMIT_MS);
    expect(typed?.some((place) => covers(growRect(bounds, 1), place))).toBe(true);
  }, PATIENT);
  expect(await elementAt(window, centerOf((await find('Bold', 'Button')).bounds))).toMatchObject({
    label: 'Bold',
  });
  // An arrow key commits a cell too.
  const left = new Promise<Awaited<ReturnType<Typing['end']>>>((resolve) => {
    onLeft = () => resolve(typing.end(undefined, false));
  });
  await desktop.xdotool('type', '--delay', '100', 'twelve');
  await desktop.press('Down');
  expect(await left).toMatchObject({ typedText: 'twelve', field: { element: { label: 'B4' } } });
  await desktop.xdotool('type', '--delay', '100', 'wrong');
  await vi.waitFor(() => expect(typing.inProgress).toBe(true), PATIENT);
  await desktop.press('Escape');
  await vi.waitFor(() => expect(typing.inProgress).toBe(false), PATIENT);
  const onLeftAgain = vi.fn();
  onLeft = onLeftAgain;
  // The line above the sheet hands what is typed on to an editor over the cell.
  const { x, y } = centerOf((await find('Function Wizard', 'Button')).bounds);
  await desktop.click({ x: x + 300, y });
  await desktop.xdotool('type', '--delay', '100', 'the');
  expect(onLeftAgain).not.toHaveBeenCalled();
  onLeft = () => {};
  // LibreOffice may begin the text with a capital.
  expect(await enter('re')).toMatchObject({ typedText: expect.stringMatching(/^there$/i) });

  // Of a new window, LibreOffice tells nothing of the sheet.
  await desktop.press('ctrl+n');
  await vi.waitFor(async () => {
    expect((await activeWindow(await connectX11()))?.title).toContain('Untitled');
  }, PATIENT);
  await find('A1', 'DataItem');
  expect(await enter('first')).toMatchObject({ typedText: 'first', field: { element: { label: 'A1' } } });

  // Nor does it tell that another sheet has got the keyboard.
  const add = centerOf((await find('Add', 'Button')).bounds);
  await desktop.click(add);
  await find('Sheet2', 'TabItem');
  expect(await enter('next')).toMatchObject({ typedText: 'next', field: { element: { label: 'A1' } } });
});

test('a long web page keeps its names, and its title is no text of the page', async () => {
  const rows = Array.from(
    { length: 3000 },
    (_, row) => `<tr><td>user${row}@acme.io<td><a href="#">Open ${row}</a>`,
  );
  const page = file(
    'mail.html',
    `<title>Inbox ada@acme.io</title><label>Country <select><option>France</select></label>
     <div role="menu" onclick="this.remove()" style="position:absolute;top:60px;width:300px;background:#eee;padding:20px">
     <div role="menuitem">Archive this message</div></div><table>${rows.join('')}</table>`,
  );
  const window = await open(
    'Inbox',
    'chromium',
    ...BROWSER_FLAGS,
    `--user-data-dir=${desktop.folder}/browser`,
    page,
  );
  const link = await find('Open 12', 'Hyperlink');
  await find('Country', 'ComboBox');
  expect(await elementAt(window, centerOf(link.bounds))).toMatchObject({ label: 'Open 12' });
  const texts = await textsIn(window, LIMIT_MS);
  expect(texts).toContain('user12@acme.io');
  expect(texts).not.toContain('user2000@acme.io');
  const [places] = await boundsOfTexts(window, ['ada@acme.io'], false, LIMIT_MS);
  expect(places?.filter(({ height }) => height > 50)).toEqual([]);

  // A text that the step's picture does not show came only after the click.
  const blank = async (area: PhysicalRect) => ({ area, pixels: blankPixels(area.width, area.height) });
  await vi.waitFor(async () => {
    const placesIn = async (picture: Pictured) =>
      (await boundsOfTexts(window, ['user12@acme.io'], false, LIMIT_MS, picture))[0];
    expect(await placesIn(patchOf)).not.toEqual([]);
    expect(await placesIn(blank)).toEqual([]);
  }, PATIENT);

  // The page tells of no text in a menu entry, and the browser takes the cell beneath for the answer.
  const { bounds: entry } = await find('Archive this message', 'MenuItem');
  const point = { x: entry.x + 30, y: centerOf(entry).y };
  expect(await elementAt(window, point)).toMatchObject({ label: 'Archive this message' });

  // What a closed menu leaves under the pointer is not what was pressed.
  const atPress = (await patchAround(point))!;
  await desktop.click(point);
  await vi.waitFor(async () => {
    const beneath = (await elementAt(window, point))!;
    expect(await wasCovered(beneath, point, atPress)).toBe(true);
    expect(await wasCovered(beneath, point, (await patchAround(point))!)).toBe(false);
  }, PATIENT);

  // Another window that stays open covers the text.
  await open('Cover', 'xterm', '-T', 'Cover', '-geometry', '200x80+0+0');
  await vi.waitFor(async () => {
    const [places] = await boundsOfTexts(window, ['user12@acme.io'], false, LIMIT_MS, patchOf);
    expect(places).toEqual([]);
  }, PATIENT);
});

test('only what a page’s dialog leaves to be read is located', async () => {
  const [covered, shaded, cut] = ['ada@engines.acme.io', '+44 20 79 46 09', 'eve@engines.acme.io'];
  const page = file(
    'staff.html',
    `<title>Staff</title><style>body { font: 16px sans-serif } p, div { position: absolute; margin: 0 }
     #shade { inset: 0; background: #0008 } #dialog { left: 100px; top: 50px; width: 400px; height: 150px; background: #fff }
     </style><p style="left: 200px; top: 100px">${covered}</p><p style="left: 200px; top: 250px; word-spacing: 40px">${shaded}</p>
     <p style="left: 440px; top: 150px">${cut}</p>
     <p style="top: 300px; display: flex; gap: 20px"><span>Mail</span><span>tom@engines.acme.io</span><span>private</span></p>
     <div id="shade"><div id="dialog"><p style="left: 110px; top: 54px">Save draft</p></div></div>`,
  );
  const profile = `--user-data-dir=${desktop.folder}/staff`;
  const window = await open('Staff', 'chromium', ...BROWSER_FLAGS, profile, page);
  const placesIn = (picture?: Pictured) =>
    boundsOfTexts(window, [covered, shaded, cut], false, LIMIT_MS, picture);
  await vi.waitFor(async () => {
    const [[own], [readable], [whole]] = (await placesIn()) as [
      PhysicalRect[],
      PhysicalRect[],
      PhysicalRect[],
    ];
    const edge = own!.x + 300;
    const rest = { x: expect.closeTo(edge, -1), width: expect.closeTo(whole!.x + whole!.width - edge, -1) };
    expect(await placesIn(patchOf)).toMatchObject([[], [readable], [rest]]);

    // A menu over the end of a text has closed since the picture was taken.
    const find = (picture?: Pictured) =>
      boundsOfTexts(window, ['tom@engines.acme.io'], false, LIMIT_MS, picture);
    const [[{ x: start }]] = (await find()) as [[PhysicalRect]];
    const underMenu: Pictured = async (area) => {
      const patch = await patchOf(area);
      patch?.pixels.data.forEach((_, at, data) => {
        const [x, y] = [area.x + (Math.floor(at / 4) % area.width) - start, Math.floor(at / 4 / area.width)];
        if (x >= 80) data[at] = x === 80 || (x % 4 === 0 && y > 5) ? 0 : 255;
      });
      return patch;
    };
    expect(await find(underMenu)).toMatchObject([[{ x: start, width: expect.closeTo(80, -1) }]]);
  }, PATIENT);
  expect(await textsIn(window, LIMIT_MS)).toContain('Mail tom@engines.acme.io private');
});

test('secrets in a terminal’s small print and in its title bar are found', async () => {
  const lines = [
    'tom@example.com',
    '303.555.0164',
    '10.0.211.125',
    'xoxb-8738069560-Vti9n4dte2et',
    '3782 822463 10005',
    'Total 1,250,100,100',
  ];
  const shown = file('shown.txt', `${lines.join('\n')}\n`);
  const secrets = ['eve@acme.io', ...lines.slice(0, -1)];
  const window = await open(
    'Secrets',
    'xterm',
    '-T',
    'Secrets of eve@acme.io and others',
    '-hold',
    '-e',
    'cat',
    shown,
  );
  const recognition = new Recognition();
  whenFileEnds(() => recognition.close());
  const picture = join(desktop.folder, 'terminal.png');
  await vi.waitFor(async () => {
    await run('import', ['-frame', '-window', String(window.handle), picture], { env: desktop.env });
    const read = await recognition.recognize(picture, true);
    const areas = findSensitiveAreas(
      [...read.lines, ...read.extraLines!],
      ['email', 'phone', 'ip', 'secret', 'card'],
    );
    expect(areas.map(({ text }) => text)).toEqual(expect.arrayContaining(secrets));
    expect(areas.filter(({ text }) => text.includes('250'))).toEqual([]);
  }, PATIENT);
});
