// A tolerant, non-validating XML reader that runs in linear time. Prefixes are part of the names.

export interface XmlElement {
  name: string;
  attrs: Map<string, string>;
  children: (XmlElement | string)[];
}

const MAX_DEPTH = 400;
const LAST_CODE_POINT = 0x10ffff;
const ENTITIES = new Map(Object.entries({ lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" }));
// Two patterns, because one would rescan a long word without a value from each of its letters.
const NAME = /[^\s=/>]+/g;
const VALUE = /\s*=\s*(?:"([^"]*)"|'([^']*)')/y;

function decode(text: string): string {
  if (!text.includes('&')) return text;
  return text.replace(/&(?:#x([\da-f]+)|#(\d+)|([a-z]+));/gi, (reference, hex, decimal, name) => {
    if (name) return ENTITIES.get(name) ?? reference;
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
    return code > 0 && code <= LAST_CODE_POINT ? String.fromCodePoint(code) : reference;
  });
}

function startTag(body: string): XmlElement {
  const attrs = new Map<string, string>();
  const blank = body.search(/\s/);
  if (blank < 0) return { name: body, attrs, children: [] };
  NAME.lastIndex = blank;
  for (let name = NAME.exec(body); name; name = NAME.exec(body)) {
    VALUE.lastIndex = NAME.lastIndex;
    const value = VALUE.exec(body);
    if (!value) continue;
    attrs.set(name[0], decode(value[1] ?? value[2]!));
    NAME.lastIndex = VALUE.lastIndex;
  }
  return { name: body.slice(0, blank), attrs, children: [] };
}

export function parseXml(text: string): XmlElement {
  const root: XmlElement = { name: '#root', attrs: new Map(), children: [] };
  const open = [root];
  const find = (marker: string, from: number) => {
    const found = text.indexOf(marker, from);
    return found < 0 ? text.length : found;
  };
  let at = 0;
  for (let start = text.indexOf('<'); start >= 0; start = text.indexOf('<', at)) {
    const { children } = open.at(-1)!;
    if (start > at) children.push(decode(text.slice(at, start)));
    if (text.startsWith('<!--', start)) {
      at = find('-->', start + 4) + 3;
      continue;
    }
    if (text.startsWith('<![CDATA[', start)) {
      const end = find(']]>', start + 9);
      if (end > start + 9) children.push(text.slice(start + 9, end));
      at = end + 3;
      continue;
    }
    const end = text.indexOf('>', start);
    if (end < 0) break;
    at = end + 1;
    const first = text[start + 1];
    if (first === '?' || first === '!') continue;
    if (first === '/') {
      if (open.length > 1) open.pop();
      continue;
    }
    const empty = text[end - 1] === '/';
    const element = startTag(text.slice(start + 1, empty ? end - 1 : end));
    children.push(element);
    if (empty) continue;
    if (open.length > MAX_DEPTH) throw new Error('XML nested too deeply');
    open.push(element);
  }
  return root;
}

export const isElement = (node: XmlElement | string): node is XmlElement => typeof node !== 'string';

const named =
  (name: string) =>
  (node: XmlElement | string): node is XmlElement =>
    isElement(node) && node.name === name;

export const childrenNamed = (element: XmlElement, name: string) => element.children.filter(named(name));

export const child = (element: XmlElement | undefined, name: string) => element?.children.find(named(name));

/** In document order. */
export function descendants(element: XmlElement, name: string, found: XmlElement[] = []): XmlElement[] {
  for (const node of element.children) {
    if (!isElement(node)) continue;
    if (node.name === name) found.push(node);
    descendants(node, name, found);
  }
  return found;
}

export function textOf(element: XmlElement): string {
  return element.children.map((node) => (isElement(node) ? textOf(node) : node)).join('');
}
