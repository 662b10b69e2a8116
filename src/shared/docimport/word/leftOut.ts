// Says what a Word document shows and an import leaves out.
import { descendants, isElement, textOf, type XmlElement } from '../xml';
import { type Covers, fillOf } from './covers';
import { isInFront, type Pictures } from './pictures';

export const ADDRESSES = 'the addresses of links';

/** Whether a text shows where a link leads. Most leave out "https://". */
export const showsAddress = (text: string, address: string) =>
  text.includes(address.replace(/^\w+:(?:\/\/)?|\/$/g, ''));

const NAMES = new Map([
  ['w:footnoteReference', 'footnotes'],
  ['w:endnoteReference', 'endnotes'],
  ['m:oMath', 'equations'],
  ['c:chart', 'charts'],
  ['dgm:relIds', 'diagrams'],
]);
const OLD_SHAPES = new Set(['v:rect', 'v:roundrect', 'v:oval', 'v:line', 'v:polyline', 'v:shape']);
/** Deleted text, and what repeats a drawing for older programs. */
const UNREAD = new Set(['w:del', 'w:moveFrom', 'mc:Fallback']);

const PICTURES = ['a:blip', 'v:imagedata'];
const hasPicture = (element: XmlElement) => PICTURES.some((name) => descendants(element, name).length > 0);

/** `targets` are what the document refers to by an id. */
export function leftOutOf(
  body: XmlElement,
  { shapes: drawn, stacked }: Covers,
  targets: Map<string | undefined, string>,
  pictures: Pictures,
): string | undefined {
  const kinds = new Set<string>();
  let mayHide = stacked;

  function lookAt(node: XmlElement): void {
    const id = node.attrs.get('r:embed') ?? node.attrs.get('r:link') ?? node.attrs.get('r:id');
    if (PICTURES.includes(node.name) && id && !pictures.canRead(id)) kinds.add('some pictures');
    const address = node.name === 'w:hyperlink' && targets.get(id);
    if (address && !showsAddress(textOf(node), address)) kinds.add(ADDRESSES);
    const isOld = OLD_SHAPES.has(node.name) && node.attrs.get('o:hr') !== 't';
    if ((node.name === 'wps:wsp' || isOld) && !hasPicture(node)) {
      const text = descendants(node, 'w:t').map(textOf).join('').trim();
      if (text) kinds.add('text boxes');
      else if (!drawn.has(node)) kinds.add('drawn shapes');
      mayHide ||= !drawn.has(node) && (isOld ? node.attrs.get('filled') !== 'f' : !!fillOf(node));
    }
    mayHide ||= isInFront(node) && hasPicture(node);
    const name = NAMES.get(node.name);
    if (name) kinds.add(name);
    for (const inner of node.children) if (isElement(inner) && !UNREAD.has(inner.name)) lookAt(inner);
  }

  lookAt(body);
  const list = kinds.size > 0 && `Left out: ${new Intl.ListFormat('en-GB').format(kinds)}.`;
  const hidden = mayHide && 'Anything that a shape hid can be seen now.';
  return [list, hidden].filter(Boolean).join(' ') || undefined;
}
