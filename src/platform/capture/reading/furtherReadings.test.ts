import { expect, test } from 'vitest';
import { SENSITIVE_KINDS } from '../../../shared/sensitive';
import { findSensitiveAreas, TEXT_PAD } from '../../../shared/sensitive/textAreas';
import type { RecognizedLine } from '../types';
import { furtherReadings } from './furtherReadings';

function line(text: string) {
  const words = Array.from(text.matchAll(/\S+/g), ({ 0: word, index }) => ({
    text: word,
    x: index * 6,
    y: 0,
    width: word.length * 6,
    height: 10,
  }));
  return { text, words };
}

const column = (rows: readonly string[]) =>
  rows.map((row, at) => {
    const { text, words } = line(row);
    return { text, words: words.map((word) => ({ ...word, y: 14 * at })) };
  });

const readings = (text: string) => furtherReadings([line(text)], []);
const kinds = SENSITIVE_KINDS.map(({ kind }) => kind);
const secretsIn = (lines: RecognizedLine[]) =>
  findSensitiveAreas(furtherReadings(lines, []), ['secret']).map(({ bounds }) => bounds);

test.each([
  ['to tom@example, com now', 'tom@example, com', 'email'],
  ['wei, zhang88@globex, ai', 'wei, zhang88@globex, ai', 'email'],
  ['priya,nair@mail ,uni-graz,at', 'priya,nair@mail ,uni-graz,at', 'email'],
  ['jörg.weiß @posteo.de', 'jörg.weiß @posteo.de', 'email'],
  ['to a.m.de.la.cruz @Acme.Technology', 'a.m.de.la.cruz @Acme.Technology', 'email'],
  ['to anna_gomez(@uni-graz.at', 'anna_gomez(@uni-graz.at', 'email'],
  ['li@3@lumen-labs.io', 'li@3@lumen-labs.io', 'email'],
  ['zhang888@outlook.com', 'zhang888@outlook.com', 'email'],
  ['j2@q7.i0', 'j2@q7.i0', 'email'],
  ['cc al@alpenclub.1l1i', 'al@alpenclub.1l1i', 'email'],
  ['p.hill@pixel.1o', 'p.hill@pixel.1o', 'email'],
  ['sales@hotel24.1c', 'sales@hotel24.1c', 'email'],
  ['app@191.198.10.135:5432', '191.198.10.135', 'ip'],
  ['admin@2001:db8:2cf1::5a9', '2001:db8:2cf1::5a9', 'ip'],
  ['files:2001:db8:8475::81b9', '2001:db8:8475::81b9', 'ip'],
  ['fe80:0:ch8a::1', 'fe80:0:ch8a::1', 'ip'],
  ['fdl2:8a3c:7e::51', 'fdl2:8a3c:7e::51', 'ip'],
  ['192.168.360.193', '192.168.360.193', 'ip'],
  ['x0xb-8738069560-Vti9n4dte2et', 'x0xb-8738069560-Vti9n4dte2et', 'secret'],
  ['AlzaSyKR5BLmFg8QysGFbuN3z5sbkm2uZKYivBn', 'AlzaSyKR5BLmFg8QysGFbuN3z5sbkm2uZKYivBn', 'secret'],
  ['sk_live 51HNlwsekkqH8kQrPTsDSuFE', 'sk_live 51HNlwsekkqH8kQrPTsDSuFE', 'secret'],
  ['|5296-4467-8803-1232 |', '|5296-4467-8803-1232', 'card'],
  ['lsk-pHAKiCWXmrbvrZ6cvVErJPr9', 'lsk-pHAKiCWXmrbvrZ6cvVErJPr9', 'secret'],
] as const)('“%s” is found', (text, misread, kind) => {
  const [found] = findSensitiveAreas(readings(text), kinds);
  expect(found).toMatchObject({
    kind,
    bounds: { x: text.indexOf(misread) * 6 - TEXT_PAD, width: misread.length * 6 + 2 * TEXT_PAD },
  });
});

test.each([
  ['192.168.1.20', true],
  ['fe80:0:ch8a::1', true],
  ['sk_live 51HNlwsekkqH8kQrPTsDSuFE', true],
  ['4539 1644 0128 4… Leipzig', true],
  ['to tom@example, com now', false],
])('what is read for “%s” only stands in for it: %s', (text, isStandIn) => {
  expect(readings(text).map((read) => read.isStandIn ?? false)).toEqual([isStandIn]);
});

test.each([
  ['pavel.engel@kanzlei-am-hafen...', 'pavel.engel@kanzlei-am-hafen', 'email'],
  ['to anna1977@gmx-mail.e… now', 'anna1977@gmx-mail.e', 'email'],
  ['anna.keller2@365...', 'anna.keller2@365', 'email'],
  ['5412 2654 1769 5...', '5412 2654 1769 5', 'card'],
  ['45391644 0128 4… Leipzig', '45391644 0128 4', 'card'],
  ['Paid 5412 2654 1769...', '5412 2654 1769', 'card'],
  ['Connecting to root@web1...', null, null],
  ['Installing typescript@5.9.2...', null, null],
  ['Sommerfest_Kiel@2026...', null, null],
  ['Screen 1920x1080@60...', null, null],
  ['Reviewed by @annameier...', null, null],
  ['Order 5412 2654...', null, null],
  ['Barcode 4006381333931...', null, null],
  ['2 500 000 000 000 000...', null, null],
  ['+49 40 6619 5590...', null, null],
  ['IBAN DE12 3456 7890 1234 5...', null, null],
])('what an ellipsis leaves of a value in “%s” is found', (text, shown, kind) => {
  const found = findSensitiveAreas(readings(text), kinds);
  const bounds = shown && { x: text.indexOf(shown) * 6 - TEXT_PAD, width: shown.length * 6 + 2 * TEXT_PAD };
  expect(found).toMatchObject(bounds ? [{ kind, bounds }] : []);
});

test.each([
  'Total 1,250,100,100',
  '1.250.100,25',
  'pages 10, 12, 14, 16',
  'Meet @ noon, come early',
  'Offer 1,200 @ 4.1k',
  'lunch @12.10pm with lodash@4.17.11',
  'puts(@user.email)',
  'Thanks, bob@acme.com, see you',
  '2042,Emre,Aksoy,emre.aksoy@acme.com',
  'see www.wolfram.com',
  'ask-me-anything-about-the-product',
  'the sk test environment settings',
])('“%s” gets no further reading', (innocent) => {
  expect(readings(innocent)).toEqual([]);
});

test.each([
  [
    'an address whose underscore is taken for its end',
    'fischer_',
    51,
    'farid@mail.com',
    'fischer_farid@mail.com',
  ],
  ['an address whose underscore is lost', 'young', 31, 'vera@mail.com', 'youngvera@mail.com'],
  ['no address with the word before it', 'from', 30, 'vera@mail.com', undefined],
])('%s', (_, before, x, after, whole) => {
  const words = [...line(before).words, ...line(after).words.map((word) => ({ ...word, x }))];
  const found = furtherReadings([{ text: '', words }], []);
  expect(found.find(({ text }) => text.includes('@'))?.text).toBe(whole);
});

test('a key goes on in no sentence after it', () => {
  const key = 'ghp_JXMITaRdKB8ykMr0Qh6vCOzzIngdMp8iM2Ze.';
  const words = [
    ...line(key).words,
    ...line('Tax').words.map((word) => ({ ...word, x: 6 * key.length + 2 })),
  ];
  const places = furtherReadings([{ text: '', words }], []).flatMap((found) => found.words);
  expect(places.filter(({ x, width }) => x + width > 6 * key.length)).toEqual([]);
});

test.each([
  ['sk-proj-', 'NbnV7eYbyGkQJ1ChZ8f3 and so on'],
  ['xoxb-511707740431-665332430922-xbBv3S', 'tvi2K2tiP'],
])('a key that wraps after “%s” is read whole at both of its pieces', (head, next) => {
  const below = line(next);
  for (const word of below.words) word.y = 14;
  const found = secretsIn([line(`it mentions ${head}`), below]);
  const [tail = ''] = next.split(' ');
  expect(found).toContainEqual(expect.objectContaining({ x: 72 - TEXT_PAD, y: -TEXT_PAD }));
  expect(found).toContainEqual(
    expect.objectContaining({ x: -TEXT_PAD, y: 14 - TEXT_PAD, width: 6 * tail.length + 2 * TEXT_PAD }),
  );
});

test('a key that fills its lines is found in each of them', () => {
  const pieces = ['xoxb-207121781608-', '349717448112-', '7UAIltVGA40gAaVC2BfYWJYt'];
  const lines = column(pieces);
  const found = furtherReadings(lines, []).filter(({ text }) => text.length >= 32);
  expect(new Set(found.map(({ words }) => words[0]!.y))).toEqual(new Set([0, 14, 28]));
});

test('a key in a list goes on below its bullet', () => {
  const item = line('    the token xoxb-934566813960-380403179775-');
  const below = line('piVANniVDCxOSqQTJOfQvILZ in the pipeline');
  for (const word of below.words) word.y = 14;
  const found = furtherReadings([item, below], []);
  expect(found.some(({ words }) => words[0]!.y === 14)).toBe(true);
});

test.each([
  ['capitals that make no word', 'EXYTZLXF', true],
  ['a heading', 'OVERVIEW', false],
  ['its last letters before a quote', 'QMZ" https://example.com', true],
  ['its last letters alone', 'x7', true],
  ['a button', 'OK', false],
])('a key goes on in %s: %s', (_, next, isOne) => {
  const below = line(next);
  for (const word of below.words) word.y = 14;
  const found = furtherReadings([line('key sk-proj-NbnV7eYbyGkQJ1ChZ8f3'), below], []);
  expect(found.some(({ words }) => words[0]!.y === 14)).toBe(isOne);
});

test.each([
  ['0w', '', true],
  ['vc', '', true],
  ['fi', '', false],
  ['2h', '/a/path/of/many/more/letters/that/goes/on/well/beyond/the/key', false],
])('a long token goes on in “%s” above “%s”: %s', (next, further, isOne) => {
  const rows = [line('AWS_SECRET_ACCESS_KEY=1VKuoW/orbeglXdWRUpEconqlL6hQy/y2D/'), line(next), line(further)];
  for (const [at, row] of rows.entries()) for (const word of row.words) word.y = 14 * at;
  const found = furtherReadings(rows, []);
  expect(found.some(({ words }) => words[0]!.y === 14)).toBe(isOne);
});

test.each([
  ['at the margin', 'ok', true],
  ['short of the margin', '/a/path/of/many/more/letters/that/goes/on/well/beyond/it', false],
])('a key in the last column of a terminal that ends %s', (_, further, wraps) => {
  const rows = [
    line('PO 45'),
    line(`${' '.repeat(20)}sk_live 69Lp6D8ghNbEq0cF`),
    line('mfdxuRKy'),
    line(further),
  ];
  rows[1]!.text = rows[1]!.text.trim();
  for (const word of rows[2]!.words) word.y = 14;
  for (const word of rows[3]!.words) word.y = 28;
  expect(secretsIn(rows).some(({ y }) => y === 14 - TEXT_PAD)).toBe(wraps);
});

test.each([
  ['sk_live 51HNlwsekkqH8kQrPTsDSuFE', ' in 2025-11-02 17:05'],
  ['sK-U1MKa196LBOpw7K4BN6b3BmrUHisf6kK', ' - v12.4.0-rc2'],
  ['AKlA3VKO4R7ENJLBK591', ',noted at the meeting'],
  ['sk-TmJLWqGUQtR7jMmQ6woKpxdA', ' |(API key)'],
  ['github_pat_3Ab3qMdsquGb XiIdnuvgktVA', ', 1920x1080'],
  ['n.penrose@globex, ai', ' now', 'me, '],
  ['github_pat_3Ab3qMdsquGbXiIdnuvgktVA', '@git.example.com/shop.git', 'https://'],
])('the reading of “%s” ends before “%s”', (key, after, before = '') => {
  const places = furtherReadings([line(before + key + after)], []).map(({ words }) => words[0]!);
  expect(Math.min(...places.map(({ x }) => x))).toBe(before.length * 6);
  expect(Math.max(...places.map(({ x, width }) => x + width))).toBe((before + key).length * 6);
});

test.each([
  ['a misread address', 'to pablo,silvalhooli,xyz now', 'pablo.silva@hooli.xyz', 'pablo,silvalhooli,xyz'],
  ['a misread digit', 'card 3453 574830 £8283 ok', '3453 574890 68283', '3453 574830 £8283'],
  ['a title cut off after the at sign', 'Mail of kim@northwi', 'kim@northwind.com', 'kim@northwi  '],
  ['a title cut off before it', 'Inbox (3) - ingrid+d', 'ingrid+dev@initech.com', 'ingrid+d  '],
  [
    'a key that a cell cuts off beside another',
    'ghp_IivUfFN8dqxUD1MG9HcR8P5u0FkNaW4p late',
    'ghp_IivUfFN8dqxUD1MG9HcR8P5u0FkNaW4pZq81',
    'ghp_IivUfFN8dqxUD1MG9HcR8P5u0FkNaW4p',
  ],
  [
    'an address that a cell cuts off beside another',
    'samuel+news@wellingtonbook> (580) 235-3565',
    'samuel+news@wellingtonbooks.co.uk',
    'samuel+news@wellingtonbook>',
  ],
  [
    'a similar address beside a name',
    'Samuel Nakamura nakamura@fairwind.io',
    'oskar_nakamura@fairwind.io',
    null,
  ],
  ['the host of an address', 'see corp.initech.com', 'hr@corp.initech.com', null],
  ['the name in an address', 'all accounts', 'accounts@initech.com', null],
  ['a name like the beginning of an address', 'Emily Clark', 'emily@clark-paper.example', null],
  ['a longer word that begins like it', 'Inbox (3) - announcements', 'anna@initech.com', null],
])('a value that its program told, and %s', (_, read, value, covered) => {
  const found = furtherReadings([line(read)], [], [{ value, lead: 'Inbox (3) - ' }]);
  const place = covered && { x: read.indexOf(covered.trim()) * 6, width: covered.length * 6 };
  expect(found.filter(({ text }) => text === value)).toMatchObject(place ? [{ words: [place] }] : []);
});

test('a known value takes in nothing of the large misread picture before it', () => {
  const key = 'sk-Fd67JikEAvstqVVPqzPptEJQ';
  const read = line(`Nhe ${key.slice(2)}`);
  Object.assign(read.words[0]!, { x: -200, y: -20, width: 220, height: 40 });
  const found = furtherReadings([read], [], [{ value: key, lead: '' }]);
  expect(found.find(({ text }) => text === key)?.words).toMatchObject([{ x: 12, y: 0, height: 10 }]);
});

test('of two similar known values each is read only where it stands', () => {
  const known = ['anna.smith@northwind.com', 'anne.smith@northwind.com'].map((value) => ({
    value,
    lead: '',
  }));
  const found = furtherReadings([line(known.map(({ value }) => value).join(' '))], [], known);
  expect(found.map(({ text, words }) => [text, words[0]!.x])).toEqual([
    ['anna.smith@northwind.com', 0],
    ['anne.smith@northwind.com', 150],
  ]);
});

test('a misread known value does not end in the first letters of the next row', () => {
  const below = line('Customer since 2019');
  for (const word of below.words) word.y = 14;
  const known = [{ value: 'sekholm@nordlys.no', lead: '' }];
  const found = furtherReadings([line('sekholm@nordys.'), below], [], known);
  expect(found.flatMap(({ words }) => words.map(({ y }) => y))).toEqual([0]);
});

test.each([
  ['ends at the edge of its field', 'ghp_9AXZ3lO74CnNczSYQcE7FZLsGrhcZx', '27 Dec 2026, 09:41', [0]],
  ['ends there after a letter that is half in sight', 'ghp_9AXZ3lO74CnNczSYQcE7FZLsGrhcZxl(', 'Used on', [0]],
  ['wraps', 'ghp_9AXZ3lO74CnNczSYQcE7FZLsGrhcZx', 'lH14fQ', [0, 14]],
  ['wraps before a few misread letters', 'ghp_9AXZ3lO74CnNczSYQcE7FZLsGrhcZx', 'iHl4tO and', [0, 14]],
  ['wraps before its last two letters', 'ghp_9AXZ3lO74CnNczSYQcE7FZLsGrhcZxlH14', 'fQ', [0, 14]],
])('a known key that %s', (_, shown, next, rows) => {
  const below = line(next);
  for (const word of below.words) word.y = 14;
  const value = 'ghp_9AXZ3lO74CnNczSYQcE7FZLsGrhcZxlH14fQ';
  const found = furtherReadings([line(shown), below], [], [{ value, lead: '' }]);
  const places = found.flatMap(({ text, words }) => (text === value ? words : []));
  expect(new Set(places.map(({ y }) => y))).toEqual(new Set(rows));
});

test.each([
  ['it is 594-', '15-1747 today', '594-15-1747'],
  ['Next of kin: o.brien, +34 611 908', '273', '+34 611 908 273'],
  ['Call +44 1632', '960 583 now', '+44 1632 960 583'],
  ['to 5129 1957 0683', '8029, case 4', '5129 1957 0683 8029'],
  ['Next of kin: o.brien, +47 912 44 705', '12', undefined],
])('“%s” goes on in “%s” below: %s', (above, next, number) => {
  const below = line(next);
  for (const word of below.words) word.y = 14;
  const found = furtherReadings([line(above), below], []);
  expect(found.map(({ text }) => text)).toEqual(number ? [number, number] : []);
});

test.each([
  [['+49', '151', '2345', '6789'], '+49 151 2345 6789'],
  [['(555)', '123-', '4567'], '(555) 123-4567'],
  [['1234', '5678', '9012', '3452'], undefined],
  [['(118)', '204', '3712'], undefined],
])('the narrow column %j holds the number %s', (rows, number) => {
  const lines = column(rows);
  const found = furtherReadings(lines, []);
  expect(found.map(({ text, words }) => [text, words[0]!.y])).toEqual(
    number ? rows.map((_, at) => [number, 14 * at]) : [],
  );
});

test.each([
  ['breaks at hyphens', ['Write to anna-', 'lena@werkzeugbau-', 'nord-', 'west.de please'], [0, 1, 2, 3]],
  ['fills its rows', ['Or', 'kim.berg@metallverar', 'beitungnordwestland.', 'com'], [1, 2, 3]],
  [
    'has a name longer than a row',
    ['christopher.worthing', 'ton@pacificnorthwest', 'logistics.com'],
    [0, 1, 2],
  ],
  ['stands below a file name', ['print-out.pdf', 'bob@acme-shop', 's.com'], [1, 2]],
  ['stands below a user name', ['katharina.bergmann', 'kim@metall.de'], [1]],
  ['has a misread end above a short word', ['kim@metall.1it', 'cc'], [0]],
  ['is none, but a list below a mention', ['cc @kim', 'Settings', 'Users', 'shop.example.com'], []],
])('an address in a narrow column that %s', (_, rows, covered) => {
  const lines = column(rows);
  const found = findSensitiveAreas([...lines, ...furtherReadings(lines, [])], ['email']);
  const tops = found.map(({ bounds }) => (bounds.y + TEXT_PAD) / 14);
  expect([...new Set(tops)].toSorted()).toEqual(covered);
});

test('figures that stand below a row of cells are no part of the number at its end', () => {
  expect(furtherReadings(column(['2013 -1296 +160', '2024', '2004']), [])).toEqual([]);
});
