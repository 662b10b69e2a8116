import { expect, test } from 'vitest';
import { child, descendants, parseXml, textOf } from './xml';

test.each([
  [
    '<a>&amp;lt; &#65;&#X42; &#0; &#x110000; &nbsp; &AMP; &constructor;</a>',
    '&lt; AB &#0; &#x110000; &nbsp; &AMP; &constructor;',
  ],
  ['<?xml?><a><!-- <b>x</b> --><![CDATA[&amp;<]]></a>', '&amp;<'],
  ['before<a>in</b>out<open>kept<c/>lost', 'beforeinoutkept'],
])('the text of %s', (xml, text) => {
  expect(textOf(parseXml(xml))).toBe(text);
});

test('attributes need quotes, and may have any name', () => {
  const element = child(parseXml(`<a bare=1 stray x = '1"' __proto__="&lt;" y="1" y="2"/>`), 'a')!;
  expect([...element.attrs].join(' ')).toBe('x,1" __proto__,< y,2');
});

test('a tag with megabytes of junk is read without rescanning it', () => {
  const junk = `${'x'.repeat(2e6)}${' '.repeat(2e6)}y`;
  expect(child(parseXml(`<a ${junk} b="1"/>`), 'a')?.attrs.get('b')).toBe('1');
});

test('400 elements may be open at once', () => {
  expect(descendants(parseXml(`${'<a>'.repeat(400)}<a/>`), 'a')).toHaveLength(401);
  expect(() => parseXml('<a>'.repeat(401))).toThrow('XML nested too deeply');
});
