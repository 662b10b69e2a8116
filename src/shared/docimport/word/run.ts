import { escapeHtml } from '../../export/richtext/entities';
import { child, childrenNamed, descendants, isElement, textOf, type XmlElement } from '../xml';
import { isOn, type Style, valueAt } from './definitions';

const MARKS = new Map([
  ['w:tab', ' '],
  ['w:br', '\n'],
  ['w:cr', '\n'],
  ['w:noBreakHyphen', '-'],
]);
/** What Word makes of typed arrows such as "-->", by their places in the font Wingdings. */
export const ARROWS = new Map([
  ['F0DF', '←'],
  ['F0E0', '→'],
  ['F0E7', '←'],
  ['F0E8', '→'],
  ['F0F3', '⇔'],
]);

/** Formatted as "Hidden" by itself or by a style. */
export function isHidden(
  run: XmlElement,
  styles: Map<string | undefined, Style>,
  paragraph?: Style,
): boolean {
  const properties = child(run, 'w:rPr');
  const style = styles.get(valueAt(properties, 'w:rStyle'));
  return isOn(properties, 'w:vanish') ?? !!(style?.hidden || paragraph?.hidden);
}

function textIn(node: XmlElement): string {
  if (node.name === 'w:t') return textOf(node);
  if (node.attrs.get('w:font') === 'Wingdings') return ARROWS.get(node.attrs.get('w:char') ?? '') ?? '';
  // A word with its pronunciation above it.
  if (node.name === 'w:ruby')
    return childrenNamed(node, 'w:rubyBase')
      .flatMap((base) => descendants(base, 'w:t'))
      .map(textOf)
      .join('');
  return MARKS.get(node.name) ?? '';
}

/** Characters that only newer programs know, such as emoji, stand there once more for the others. */
function contentOf(node: XmlElement): XmlElement[] {
  return node.children.filter(isElement).flatMap((content) => {
    if (content.name !== 'mc:AlternateContent') return content;
    return childrenNamed(content, 'mc:Fallback').flatMap(contentOf);
  });
}

export function readRun(run: XmlElement): { text: string; html: string } {
  let text = '';
  let html = '';
  for (const node of contentOf(run)) {
    const piece = textIn(node);
    text += piece;
    html += MARKS.get(node.name) === '\n' ? '<br>' : escapeHtml(piece);
  }
  const properties = child(run, 'w:rPr');
  if (html && isOn(properties, 'w:b')) html = `<strong>${html}</strong>`;
  if (html && isOn(properties, 'w:i')) html = `<em>${html}</em>`;
  return { text, html };
}
