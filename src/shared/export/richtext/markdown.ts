import { type LinkResolver, linkTarget, wholeElements } from './allowed';
import { type HtmlToken, tokenize } from './tokens';

const INLINE: ReadonlyMap<string, string> = new Map([
  ['strong', '**'],
  ['b', '**'],
  ['em', '_'],
  ['i', '_'],
  ['s', '~~'],
]);

/** Levels below share its indent, or a hostile text of nested lists would grow with the square of their number. */
const DEEPEST_INDENT = 100;

interface OpenList {
  ordered: boolean;
  count: number;
  /** Spaces before its items. */
  indent: number;
}

export function htmlToMarkdown(html: string, resolve?: LinkResolver): string {
  return new MarkdownWriter(trimMarks(wholeElements(tokenize(html))), resolve)
    .write()
    .replace(/(?<![ \t])[ \t]+(?=\n)/g, (run) => (run.startsWith('  ') ? '  ' : ''))
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

/** Markdown takes a mark for one only where it touches its text, so blanks at the edge of marked text go outside. */
function trimMarks(tokens: readonly HtmlToken[]): HtmlToken[] {
  const trimmed = blanksAfter(blanksAfter(tokens, 'close').toReversed(), 'open').toReversed();
  const kept: HtmlToken[] = [];
  for (const token of trimmed) {
    const last = kept.at(-1);
    const empty =
      token.kind === 'close' && INLINE.has(token.tag) && last?.kind === 'open' && last.tag === token.tag;
    if (empty) kept.pop();
    else kept.push(token);
  }
  return kept;
}

/** Lets blanks and line breaks change places with the marks right behind them. Backwards, these are opening ones. */
function blanksAfter(tokens: readonly HtmlToken[], mark: 'open' | 'close'): HtmlToken[] {
  const moved: HtmlToken[] = [];
  let blanks: HtmlToken[] = [];
  for (const token of tokens) {
    if (token.kind === mark && INLINE.has(token.tag)) {
      moved.push(token);
    } else if (token.kind === 'text') {
      const text = mark === 'close' ? token.text.trimEnd() : token.text.trimStart();
      const { length } = token.text;
      const blank =
        mark === 'close' ? token.text.slice(text.length) : token.text.slice(0, length - text.length);
      if (text) {
        moved.push(...blanks, { kind: 'text', text });
        blanks = [];
      }
      if (blank) blanks.push({ kind: 'text', text: blank });
    } else if (token.kind === 'open' && token.tag === 'br') {
      blanks.push(token);
    } else {
      moved.push(...blanks, token);
      blanks = [];
    }
  }
  return [...moved, ...blanks];
}

/** Plain text as it reads the same in Markdown. */
export function escapeInline(text: string): string {
  return text.replace(/[\\`*_[\]<>#|]/g, '\\$&');
}

/** A space or bracket would end the address early and let the rest of it become markup. */
function mdAddress(href: string): string {
  return href.replace(/[\s<>()]/g, (character) =>
    character === '(' ? '%28' : character === ')' ? '%29' : encodeURIComponent(character),
  );
}

function marker(list: OpenList | undefined): string {
  return list?.ordered ? `${list.count}. ` : '- ';
}

class MarkdownWriter {
  private readonly parts: string[] = [];
  /** The last two characters written. */
  private tail = '';
  /** Whether a quote or an item was begun and has no content yet. */
  private afterMarker = false;
  private readonly lists: OpenList[] = [];
  private readonly links: (string | null)[] = [];
  /** The code that is open. Inside it every character counts, so no markup may be written. */
  private code: { tag: string; end: string } | null = null;

  constructor(
    private readonly tokens: HtmlToken[],
    private readonly resolve?: LinkResolver,
  ) {}

  write(): string {
    this.tokens.forEach((token, at) => {
      if (token.kind === 'text') this.text(token.text);
      else if (this.code) this.insideCode(token);
      else if (token.kind === 'open') this.open(token.tag, token.attrs, at);
      else this.close(token.tag);
    });
    if (this.code) this.put(this.code.end);
    return this.parts.join('');
  }

  private put(text: string): void {
    this.parts.push(text);
    this.tail = (this.tail + text).slice(-2);
    this.afterMarker = false;
  }

  private putMarker(marker: string): void {
    this.put(marker);
    this.afterMarker = true;
  }

  private text(text: string): void {
    if (this.afterMarker && !text.trim()) return;
    if (this.code?.tag === 'pre') this.put(text);
    else if (this.code) this.put(text.replace(/\s+/g, ' '));
    else {
      const collapsed = text.replace(/\s+/g, ' ');
      this.put(escapeInline(this.tail.endsWith(' ') ? collapsed.trimStart() : collapsed));
    }
  }

  private insideCode(token: Exclude<HtmlToken, { kind: 'text' }>): void {
    if (token.kind === 'open' && token.tag === 'br') this.put(this.code?.tag === 'pre' ? '\n' : ' ');
    if (token.kind === 'close' && token.tag === this.code?.tag) {
      this.put(this.code.end);
      this.code = null;
    }
  }

  private open(tag: string, attrs: Record<string, string>, at: number): void {
    if (tag === 'p' || tag === 'blockquote') {
      if (!this.afterMarker) this.startBlock();
      if (tag === 'blockquote') this.putMarker('> ');
    } else if (/^h[1-4]$/.test(tag)) {
      this.separate();
      this.put(`${'#'.repeat(Number(tag[1]) + 2)} `);
    } else if (tag === 'br') {
      this.put('  \n');
    } else if (tag === 'pre') {
      this.separate();
      const fence = this.fence(at, tag, 3);
      this.put(`${fence}\n`);
      this.code = { tag, end: `\n${fence}\n\n` };
    } else if (tag === 'code') {
      const fence = this.fence(at, tag, 1);
      const padding = fence.length > 1 ? ' ' : '';
      this.put(fence + padding);
      this.code = { tag, end: padding + fence };
    } else if (tag === 'ul' || tag === 'ol') {
      if (!this.lists.length) this.separate();
      this.lists.push({ ordered: tag === 'ol', count: 0, indent: this.contentIndent() });
    } else if (tag === 'li') {
      this.item();
    } else if (tag === 'a') {
      const target = linkTarget(attrs, this.resolve);
      this.links.push(target);
      if (target) this.put('[');
    } else if (tag === 'hr') {
      this.separate();
      this.put('---\n\n');
    } else {
      this.inline(tag);
    }
  }

  private close(tag: string): void {
    if (tag === 'p' || tag === 'blockquote') {
      if (!this.lists.length) this.put('\n\n');
    } else if (/^h[1-4]$/.test(tag)) {
      this.put('\n\n');
    } else if (tag === 'ul' || tag === 'ol') {
      this.lists.pop();
      if (!this.lists.length) this.put('\n');
    } else if (tag === 'a') {
      const target = this.links.pop();
      if (target) this.put(`](${mdAddress(target)})`);
    } else {
      this.inline(tag);
    }
  }

  private inline(tag: string): void {
    const mark = INLINE.get(tag);
    if (mark) this.put(mark);
  }

  /** Leaves an empty line before what follows. */
  private separate(): void {
    if (this.tail && this.tail !== '\n\n') this.put(this.tail.endsWith('\n') ? '\n' : '\n\n');
  }

  /** Inside a list item, an empty line would make the list a loose one: a line break is enough. */
  private startBlock(): void {
    if (!this.lists.length) this.separate();
    else if (this.tail && !this.tail.endsWith('\n')) this.put(`  \n${' '.repeat(this.contentIndent())}`);
  }

  private item(): void {
    if (this.tail && !this.tail.endsWith('\n')) this.put('\n');
    const list = this.lists.at(-1);
    if (list) list.count += 1;
    this.putMarker(' '.repeat(list?.indent ?? 0) + marker(list));
  }

  /** Markdown takes a list for a nested one only when it stands under the text of the item above, not its marker. */
  private contentIndent(): number {
    const list = this.lists.at(-1);
    return list ? Math.min(list.indent + marker(list).length, DEEPEST_INDENT) : 0;
  }

  /** Backticks that outnumber any run of them inside the code that opens at a token. */
  private fence(at: number, tag: string, least: number): string {
    let length = least;
    for (let next = at + 1; next < this.tokens.length; next += 1) {
      const token = this.tokens[next]!;
      if (token.kind !== 'text') {
        if (token.tag === tag) break;
      } else {
        for (const run of token.text.match(/`+/g) ?? []) length = Math.max(length, run.length + 1);
      }
    }
    return '`'.repeat(length);
  }
}
