import { describe, expect, it } from 'vitest';
import { detectSensitive, maskSensitive, normalizeOcr, SENSITIVE_KINDS } from '.';

const ALL = SENSITIVE_KINDS.map(({ kind }) => kind);
const found = (text: string, kinds: Iterable<string> = ALL) =>
  detectSensitive(text, kinds).map((match) => `${match.kind}:${match.text}`);

const CARD = '4111 1111 1111 1111';
const OTHER_CARD = '5500 0055 5555 5559';
const HEX = '0f1e2d3c4b5a69788796a5b4c3d2e1f0';
const TOKEN = `eyJhbGciOiJIUzI1NiJ9.${'a1'.repeat(8)}.${'b2'.repeat(8)}`;

describe('detectSensitive', () => {
  it.each<[string, string[]]>([
    ['write to sam.o+x@mail.example.com.', ['email:sam.o+x@mail.example.com']],
    [
      'Jürgen.Weiß@example.de、联系ada@example.com',
      ['email:Jürgen.Weiß@example.de', 'email:ada@example.com'],
    ],
    ['a@b.com@c.org and user@localhost', ['email:a@b.com']],
    [`${CARD} ${OTHER_CARD}`, [`card:${CARD}`, `card:${OTHER_CARD}`]],
    ['4111-1111-1111-1111', ['card:4111-1111-1111-1111']],
    [`${CARD}abc`, []],
    ['4111  1111 1111 1111', []],
    ['4111 1111 1111 1112', []],
    ['123-45-6789 x123-45-6789 123-45-67890 123 45 6789', ['ssn:123-45-6789']],
    ['+1 123-45-6789', ['ssn:123-45-6789']],
    ['10.0.0.256 and 10.0.0.012 and 1.2.3.4.5', ['ip:1.2.3.4']],
    ['::1 at 12:30:45 from 00:1a:2b:3c:4d:5e', ['ip:::1']],
    ['2001:db8:0:0:0:0:2:1 (fe80::1:2)', ['ip:2001:db8:0:0:0:0:2:1', 'ip:fe80::1:2']],
    ['555-1234, (12) 345-6789', ['phone:(12) 345-6789']],
    ['+49 30 1234567 or (555) 123-4567', ['phone:+49 30 1234567', 'phone:(555) 123-4567']],
    [`key sk-${'a1'.repeat(8)}!`, [`secret:sk-${'a1'.repeat(8)}`]],
    [`AKIA${'Q7'.repeat(8)}`, [`secret:AKIA${'Q7'.repeat(8)}`]],
    [TOKEN, [`secret:${TOKEN}`]],
    [`${HEX} ${'a1'.repeat(16)}`, [`secret:${HEX}`]],
    ['', []],
  ])('%s', (text, expected) => expect(found(text)).toEqual(expected));

  it('looks only for the kinds asked for', () => {
    expect(found(`sam@example.com ${CARD}`, ['card', 'nonsense'])).toEqual([`card:${CARD}`]);
    expect(found(`sam@example.com ${CARD}`, [])).toEqual([]);
  });

  it('reads a long text in one go', () => {
    const hard = ['a.', '-eyJ', '1 ', '1-', 'a@', ':', '+1', 'ab1/'].map((piece) => piece.repeat(100_000));
    for (const text of hard) detectSensitive(normalizeOcr(text), ALL);
  }, 20_000);
});

describe('maskSensitive', () => {
  it.each([
    [`pay ${CARD} now`, 'pay •••• 1111 now', true],
    ['call (555) 123-4567', `call ${'•'.repeat(12)}`, true],
    ['ping ::1', `ping ${'•'.repeat(6)}`, true],
    ['nothing here', 'nothing here', false],
  ])('%s', (text, masked, any) => expect(maskSensitive(text, ALL)).toEqual({ text: masked, masked: any }));
});

describe('normalizeOcr', () => {
  it.each([
    ['Call O2O 555 l234', 'Call O2O 555 1234'],
    ['S5S—45—6789', '555-45-6789'],
    ['4lll llll llll ll11', '4111 1111 1111 1111'],
    ['Bold Silo 12', 'Bold Silo 12'],
    ['anna.1987@mail.example, 41@2', 'anna.1987@mail.example, 4102'],
  ])('%s', (text, repaired) => expect(normalizeOcr(text)).toBe(repaired));
});
