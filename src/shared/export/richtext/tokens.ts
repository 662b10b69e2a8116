import { decodeEntities } from './entities';

export type HtmlToken =
  | { kind: 'text'; text: string }
  | { kind: 'open'; tag: string; attrs: Record<string, string>; selfClosing: boolean }
  | { kind: 'close'; tag: string };

/** Elements that never have content or a closing tag. */
export const VOID: ReadonlySet<string> = new Set(['br', 'hr', 'img']);

const TAG_START = /<(\/?)([a-z][a-z\d]*)/iy;
const TAG_END = /\s*(\/?)>/y;
const ATTRIBUTE = /\s+([^\s=>/]+)(?:\s*=\s*(?:"([^"]*)"(?=\s|\/?>)|'([^']*)'(?=\s|\/?>)|([^\s>]*)))?/y;

/** Reads any text as markup without ever failing: what is no well-formed tag or comment is text. */
export function tokenize(html: string): HtmlToken[] {
  const tokens: HtmlToken[] = [];
  const lastCommentEnd = html.lastIndexOf('-->');
  const tried = new Set<number>();
  let textStart = 0;
  let at = html.indexOf('<');

  const addText = (end: number) => {
    if (end > textStart) tokens.push({ kind: 'text', text: decodeEntities(html.slice(textStart, end)) });
  };

  while (at !== -1) {
    if (html.startsWith('<!--', at) && lastCommentEnd >= at + 4) {
      addText(at);
      textStart = html.indexOf('-->', at + 4) + 3;
    } else {
      const tag = readTag(html, at, tried);
      if (tag) {
        addText(at);
        tokens.push(tag.token);
        textStart = tag.end;
      }
    }
    at = html.indexOf('<', Math.max(textStart, at + 1));
  }
  addText(html.length);
  return tokens;
}

/**
 * `tried` holds the places where an attribute was looked for. Reading on from there failed, or that
 * tag would have been taken, so it fails again: this keeps the time linear for "<a x <a x <a x …".
 */
function readTag(html: string, at: number, tried: Set<number>): { token: HtmlToken; end: number } | null {
  const start = matchAt(TAG_START, html, at);
  if (!start) return null;
  const tag = start[2]!.toLowerCase();
  const attrs: Record<string, string> = {};
  let position = TAG_START.lastIndex;

  for (;;) {
    const end = matchAt(TAG_END, html, position);
    if (end) {
      const token: HtmlToken = start[1]
        ? { kind: 'close', tag }
        : { kind: 'open', tag, attrs, selfClosing: end[1] === '/' || VOID.has(tag) };
      return { token, end: TAG_END.lastIndex };
    }
    if (tried.has(position)) return null;
    tried.add(position);
    const attribute = matchAt(ATTRIBUTE, html, position);
    if (!attribute) return null;
    const [, name, doubleQuoted, singleQuoted, bare] = attribute;
    attrs[name!.toLowerCase()] = decodeEntities(doubleQuoted ?? singleQuoted ?? bare ?? '');
    position = ATTRIBUTE.lastIndex;
  }
}

function matchAt(pattern: RegExp, text: string, position: number): RegExpExecArray | null {
  pattern.lastIndex = position;
  return pattern.exec(text);
}
