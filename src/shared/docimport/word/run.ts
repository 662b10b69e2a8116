import { escapeHtml } from '../../export/richtext/entities';
import { child, childrenNamed, descendants, isElement, textOf, type XmlElement } from '../xml';
import { isBlackedOut } from './blackedOut';
import { isOn, type Style, valueAt } from './definitions';
import { signAt } from './symbols';

const MARKS = new Map([
  ['w:tab', ' '],
  ['w:br', '\n'],
  ['w:cr', '\n'],
  ['w:noBreakHyphen', '-'],
]);
/** What Unicode has raised, and what may stand between. */
const RAISED = new Map([...'0123456789+-−–=() ,.'].map((sign, at) => [sign, '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁻⁼⁽⁾ ,.'[at]!]));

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

/** A paragraph's runs without those in the code of a field, where other fields leave their results. */
export function withoutFieldCodes(runs: XmlElement[]): XmlElement[] {
  const inCode: boolean[] = [];
  return runs.filter((run) => {
    const wasInCode = inCode.includes(true);
    for (const { attrs } of childrenNamed(run, 'w:fldChar')) {
      const type = attrs.get('w:fldCharType');
      if (type !== 'begin') inCode.pop();
      if (type !== 'end') inCode.push(type === 'begin');
    }
    return !wasInCode || !inCode.includes(true);
  });
}

function textIn(node: XmlElement): string {
  if (node.name === 'w:t') return textOf(node);
  if (node.name === 'w:sym')
    return signAt(node.attrs.get('w:font'), Number.parseInt(node.attrs.get('w:char') ?? '', 16));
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

/** `around` are the properties that apply to a run if it has none of its own. */
export function readRun(
  run: XmlElement,
  styles: Map<string | undefined, Style>,
  around: Style['formats'],
): { text: string; html: string } {
  const properties = child(run, 'w:rPr');
  const style = styles.get(valueAt(properties, 'w:rStyle'));
  const isBlack = isBlackedOut([properties, ...(style?.formats ?? []), ...around]);
  const isRaised = valueAt(properties, 'w:vertAlign') === 'superscript';
  let text = '';
  let html = '';
  for (const node of contentOf(run)) {
    let piece = textIn(node);
    if (isBlack) piece = piece.replace(/\S/gu, '█');
    else if (isRaised && [...piece].every((sign) => RAISED.has(sign)))
      piece = piece.replace(/./g, (sign) => RAISED.get(sign)!);
    text += piece;
    html += MARKS.get(node.name) === '\n' ? '<br>' : escapeHtml(piece);
  }
  if (html && isOn(properties, 'w:b')) html = `<strong>${html}</strong>`;
  if (html && isOn(properties, 'w:i')) html = `<em>${html}</em>`;
  // Titles are made of the text, which can't be crossed out.
  if (!html || !(isOn(properties, 'w:strike') || isOn(properties, 'w:dstrike'))) return { text, html };
  return { text: '', html: `<s>${html}</s>` };
}
