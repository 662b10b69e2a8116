import { expect, test } from 'vitest';
import { layoutBlocks } from './layout';
import type { TextRun } from './lines';
import { screenshotsAmong } from './pictures';
import type { PlacedImage } from './placePictures';

const run = (text: string, y: number, more: Partial<TextRun> = {}): TextRun => ({
  page: 1,
  x: 0,
  y,
  width: 50,
  size: 10,
  bold: false,
  text,
  ...more,
});

const layout = (runs: TextRun[], images: PlacedImage[] = []) =>
  layoutBlocks(runs, images).map((block) => {
    if (block.kind === 'image') return block.image;
    return block.kind === 'heading'
      ? `h${block.level} ${block.text}`
      : `${block.list ? '* ' : ''}${block.text}`;
  });

test('only a real gap between two runs is a blank', () => {
  expect(layout([run('C', 0), run('lick', 1, { x: 51 }), run('here', 0, { x: 104 })])).toEqual([
    'Click here',
  ]);
});

test('the letters of a widely spaced heading stay together, but labels in a sentence do not', () => {
  const spaced = ['V A LV E', ' ', 'O P E N E D'].map((text, at) => run(text, 0, { x: at * 50 }));
  expect(layout([...spaced, run('Hall A B C D E', 40)])).toEqual(['VALVE OPENED', 'Hall A B C D E']);
});

test('exponents and footnote marks stay raised, but letters, fractions and indices do not', () => {
  const pieces = ['10', '^−', '^3', '^ ', 'mbar', '^1', ', H', '_2', 'O, 1', '^st', ' of ', '^1', '/2'];
  let end = 0;
  const runs = pieces.map((piece) => {
    const text = piece.replace(/[\^_]/, '');
    const x = end;
    end += 5 * text.length;
    const size = text === piece ? 10 : 7;
    return run(text, piece[0] === '_' ? 3 : 0, { x, size, width: end - x });
  });
  expect(layout(runs)).toEqual(['10⁻³ mbar¹, H2O, 1st of 1/2']);
});

test('the shadow of a text is not read, but letters that follow themselves are', () => {
  const letters = [
    run('O', 0, { width: 6 }),
    run('f', 0, { x: 6, width: 3 }),
    run('f', 0, { x: 9, width: 3 }),
  ];
  const shadow = letters.map((letter) => ({ ...letter, x: letter.x + 1, y: 1 }));
  expect(layout([...shadow, ...letters])).toEqual(['Off']);
});

test('what is painted apart from its surroundings goes to its place', () => {
  const runs = [
    ...[run('Press', 0, { width: 25 }), run('to save.', 0, { x: 45 }), run('2. Go', 100)],
    ...[run('⚙', 1, { x: 30, width: 10 }), run('Figure 1', 80)],
  ];
  expect(layout(runs)).toEqual(['Press ⚙ to save.', 'Figure 1', '2. Go']);
});

test('bullets of symbol fonts, and letters that stand apart, start list items', () => {
  const letters = [run('o', 24, { width: 6 }), run('Cold', 24, { x: 18 })];
  const words = [run('o', 48, { width: 6 }), run('gato', 48, { x: 9 })];
  expect(layout([run('\uf0b7 Take a cup', 0), ...letters, ...words])).toEqual([
    '* Take a cup',
    '* Cold',
    'o gato',
  ]);
});

test('dots that are drawn start list items too, and these are no headings', () => {
  const item = { bullet: true, bold: true };
  const hebrew = [run('עולם', 24), run('שלום', 24, { x: 60, ...item })];
  expect(layout([run('Tape', 0, item), run('and glue', 12), ...hebrew])).toEqual([
    '* Tape and glue',
    '* שלום עולם',
  ]);
});

test('list items that stand out are headings, but not beside plain ones or in a numbered step', () => {
  const item = (text: string, y: number, more: Partial<TextRun> = {}) =>
    run(text, y, { x: 20, bullet: true, bold: true, ...more });
  const needs = [item('Paper', 0), item('Ink', 12, { bold: false }), run('Then:', 40)];
  const nested = item('Lift it', 92, { x: 40, bold: false });
  const runs = [
    ...needs,
    item('Lid', 80),
    nested,
    item('Tray', 120, { size: 14 }),
    item('Go', 136, { size: 14 }),
  ];
  const before = ['* Paper', '* Ink', 'Then:'];
  expect(layout(runs)).toEqual([...before, 'h2 Lid', '* Lift it', 'h1 Tray', 'h1 Go']);
  const items = [...before, '* Lid', '* Lift it', '* Tray', '* Go'];
  expect(layout([run('1. Print', -40), ...runs])).toEqual(['1. Print', ...items]);
  expect(layout([run('1 Print', -40, { size: 14 }), ...runs])).toEqual(['h1 1 Print', ...items]);
});

test('an arrow of a symbol font is a bullet only at the start', () => {
  expect(layout([run('\uf0e0 File \uf0e0 Open', 0)])).toEqual(['* File → Open']);
});

test('shaped Arabic letters arrive as they are typed', () => {
  const letters = ['\ufee2', '\ufecc', '\ufee7', ' ', '\ufefb'];
  const runs = letters.map((letter, at) => run(letter, 0, { x: at * 9, width: 9 }));
  expect(layout(runs)).toEqual(['لا نعم']);
});

test.each([
  ['from its right end', ['1', '.', 'שלום', 'Big', 'Top', 'עולם'], [95, 90, 60, 30, 45, 0]],
  ['from its left end', ['עולם', 'Big', 'Top', ' ', 'שלום', '.', '1'], [0, 30, 45, 58, 60, 90, 95]],
])('a right-to-left line that is written %s reads the same', (_, texts, places) => {
  const runs = texts.map((text, at) => run(text, 0, { x: places[at], width: text.length > 1 ? 10 : 5 }));
  expect(layout(runs)).toEqual(['1. שלום Big Top עולם']);
});

test('Chinese and Japanese lines join without a blank', () => {
  expect(layout([run('请点击蓝', 0), run('色按钮。', 12), run('OK', 24)])).toEqual(['请点击蓝色按钮。 OK']);
});

test('lines join into paragraphs, except at bullets, steps and notes', () => {
  const lines = ['A well-', 'known', 'fact', '• One', 'more', '2. Go', 'Warning:', 'Hot', 'Tip - Wait'];
  expect(layout([...lines.map((text, at) => run(text, at * 12)), run('Far', 200)])).toEqual([
    'A well-known fact',
    '* One more',
    '2. Go',
    'Warning:',
    'Hot',
    'Tip - Wait',
    'Far',
  ]);
});

test('lettered items start on lines of their own, but abbreviations do not', () => {
  const lines = [
    '1. Unpack it at 8',
    'a. m. as on',
    'p. 3.',
    'a. Tape',
    'i. Red',
    'ii. Blue, see',
    'c. 4',
    'b. Lid',
  ];
  expect(layout(lines.map((text, at) => run(text, at * 12)))).toEqual([
    '1. Unpack it at 8 a. m. as on p. 3.',
    'a. Tape',
    'i. Red',
    'ii. Blue, see c. 4',
    'b. Lid',
  ]);
});

test('larger sizes and short bold lines rank as headings', () => {
  const big = [24, 18, 14, 13].map((size, at) => run('H', at * 40, { size }));
  const bold = ['Bold', 'Step 1: Go', 'Then:', 'Warning'].map((text, at) =>
    run(text, 200 + at * 40, { bold: true }),
  );
  expect(layout([...big, ...bold])).toEqual([
    'h1 H',
    'h2 H',
    'h3 H',
    'h3 H',
    'h5 Bold',
    'Step 1: Go',
    'Then:',
    'Warning',
  ]);
});

test('a heading goes on in the next line, unless that is numbered or far below', () => {
  const places = { 'How to order': 0, 'new chairs': 24, '1 Sign in': 48, Pay: 90 };
  const lines = Object.entries(places).map(([text, y]) => run(text, y, { size: 20 }));
  expect(layout([...lines, run('A text of its own, as long as the rest.', 200)])).toEqual([
    'h1 How to order new chairs',
    'h1 1 Sign in',
    'h1 Pay',
    'A text of its own, as long as the rest.',
  ]);
});

test('a header or footer goes only when enough pages have it', () => {
  const runs = [1, 2, 3, 4, 5, 6].flatMap((page) => [
    run(page < 3 ? 'Draft' : `Part ${page}/6`, 10, { page }),
    run(page % 2 ? `Acme, page ${page} of 6` : `https://acme.example ${page}/6`, 800, { page }),
  ]);
  expect(layout(runs)).toEqual(['Draft', 'Draft', 'Part 3/6', 'Part 4/6', 'Part 5/6', 'Part 6/6']);
});

test('headers and footers may have two lines, but text that only some pages begin with stays', () => {
  const runs = ['Click Next', 'Click Next', 'Choose'].flatMap((text, page) =>
    ['Acme', 'Handbook', text, 'Draft', `Page ${page}`].map((line, at) =>
      run(line, [10, 30, 200, 780, 800][at]!, { page }),
    ),
  );
  expect(layout(runs)).toEqual(['Click Next', 'Click Next', 'Choose']);
});

test('footers count the pages in any language and may stand higher on some, but steps stay', () => {
  const runs = [3, 4, 5, 6].flatMap((page) => [
    run(`${page}. Click Next`, 760, { page }),
    run(`Seite ${page - 2} von 9`, 780 - page, { page }),
    run('Intern', 800 - page * 3, { page }),
  ]);
  expect(layout(runs)).toEqual(['3. Click Next', '4. Click Next', '5. Click Next', '6. Click Next']);
});

const picture = (image: number, y: number, more: Partial<PlacedImage> = {}): PlacedImage => ({
  page: 1,
  x: 0,
  y,
  width: 100,
  height: 100,
  image,
  ...more,
});

test('pictures go between the text by page and height', () => {
  const images = [picture(0, 0, { page: 2 }), picture(1, 300), picture(2, 50)];
  expect(layout([run('a', 10), run('b', 200)], images)).toEqual(['a', 2, 'b', 1, 0]);
});

test('pictures stay in their columns', () => {
  const right = { x: 300 };
  const runs = [run('1. a', 0), run('2. b', 200), run('3. c', 0, right), run('4. d', 200, right)];
  const images = [picture(0, 20), picture(1, 20, right), picture(2, 220), picture(3, 220, right)];
  const footer = run('Ask the help desk.', 400);
  expect(layout([...runs, footer], images)).toEqual([
    '1. a',
    0,
    '2. b',
    2,
    '3. c',
    1,
    '4. d',
    3,
    footer.text,
  ]);
});

test('a column may begin with a list that stands to the right of the next heading', () => {
  const [list, heading] = [{ x: 315 }, { x: 300, size: 14 }];
  const runs = [run('1. a', 0), run('2. b', 200), run('3. c', 0, list), run('D', 180, heading)];
  const images = [picture(0, 20), picture(1, 20, list), picture(2, 220), picture(3, 220, list)];
  expect(layout([...runs, run('1. e', 200, list)], images)).toEqual([
    ...['1. a', 0, '2. b', 2],
    ...['3. c', 1, 'h1 D', '1. e', 3],
  ]);
});

test('in a table, pictures stay in their rows', () => {
  const rows = [0, 200].flatMap((y) => [run('1. a', y), run('b.', y + 12), run('Note: c', y, { x: 60 })]);
  expect(layout(rows, [picture(0, 0, { x: 300 }), picture(1, 200, { x: 300 })])).toEqual([
    ...['1. a b.', 'Note: c', 0],
    ...['1. a b.', 'Note: c', 1],
  ]);
});

test('a text does not go on behind the picture that ends its column', () => {
  const runs = [run('Above.', 100), run('Next.', 0, { x: 300 })];
  expect(layout(runs, [picture(0, 120)])).toEqual(['Above.', 0, 'Next.']);
});

test('a step that starts beside its picture comes before it, but not one that is printed over it', () => {
  const at = (x: number) =>
    layout([run('1. Go', 95), run('2. Stop', 195)], [picture(0, 50, { x }), picture(1, 150, { x })]);
  expect([at(60), at(0)]).toEqual([
    ['1. Go', 0, '2. Stop', 1],
    [0, '1. Go', 1, '2. Stop'],
  ]);
});

test('numbers that mark places on a screenshot are no text, but on a background they are', () => {
  const runs = ['Fill it in', 'Read it'].flatMap((text, at) => [
    run(text, 5, { page: at + 1 }),
    run('1', 60 + 20 * at, { page: at + 1, width: 5 }),
  ]);
  const images = [picture(0, 30), picture(1, 0, { page: 2 })];
  const foot = run('Page foot', 500, { page: 2 });
  expect(layout([...runs, foot], images)).toEqual(['Fill it in', 0, 1, 'Read it', '1', 'Page foot']);
});

test('a scan comes after the text on it, which is no caption, but a cover comes first', () => {
  const runs = [run('1. Open the lid', 20), run('2. Close it', 40, { page: 2, size: 9 })];
  const [scan, next] = [picture(0, 0), picture(1, 0, { page: 2 })];
  expect(layout(runs, [scan, next])).toEqual(['1. Open the lid', 0, '2. Close it', 1]);
  expect(layoutBlocks(runs, [scan, next])[2]).not.toHaveProperty('caption');
  expect(layout(runs, [scan])).toEqual([0, '1. Open the lid', '2. Close it']);
});

test('strips that are painted one after another are one picture, but not screenshots or with text between', () => {
  const strip = (y: number, digest: string, follows = true, height = 40) => {
    return { page: 1, x: 50, y, width: 300, height, digest, follows };
  };
  const down = [strip(10, 'a', false), strip(50.1, 'b')];
  const up = [strip(340, 'c', false), strip(300, 'd'), strip(260, 'e')];
  const apart = [strip(500, 'f', false), strip(540, 'g', false), strip(582, 'h')];
  const screenshots = [strip(700, 'i', false, 180), strip(880, 'j', true, 180)];
  const found = screenshotsAmong([...down, ...up, ...apart, ...screenshots]);
  expect(found.map(({ y, height, digest }) => [y, Math.round(height), digest])).toEqual([
    [10, 80, 'ab'],
    [260, 120, 'cde'],
    [500, 40, 'f'],
    [540, 40, 'g'],
    [582, 40, 'h'],
    [700, 180, 'i'],
    [880, 180, 'j'],
  ]);
});

test('icons, logos and shadows are not screenshots', () => {
  const at = (page: number, x: number, width: number, digest = '') => {
    return { page, x, y: x, width, height: width, digest };
  };
  const inOnePlace = [6, 7, 8].map((page) => at(page, 0, 80, `screen ${page}`));
  const kept = [
    ...inOnePlace,
    at(1, 105, 200),
    at(2, 105, 200),
    at(3, 100, 400),
    at(3, 150, 100),
    at(4, 100, 90),
  ];
  const logos = [1, 2, 3].map((page) => at(page, 0, 80));
  const [shadow, twin, icon] = [at(1, 100, 220), at(4, 100, 90), at(5, 0, 59)];
  expect(screenshotsAmong([...logos, shadow, twin, icon, ...kept])).toEqual(kept);
});
