import { type LinkResolver, linkTarget, wholeElements } from './allowed';
import { type HtmlToken, tokenize } from './tokens';

export interface RichRun {
  text: string;
  bold?: true;
  italic?: true;
  underline?: true;
  strike?: true;
  code?: true;
  href?: string;
}

export interface RichBlock {
  kind: 'paragraph' | 'heading' | 'quote' | 'code' | 'item';
  /** A heading's number from 1 to 4, or an item's list depth from 0. */
  level: number;
  runs: RichRun[];
  /** Items only: whether the innermost list is numbered. */
  ordered?: boolean;
  /** Items only: the place in the innermost list, from 1. */
  index?: number;
}

type Mark = 'bold' | 'italic' | 'underline' | 'strike' | 'code';

const MARKS: ReadonlyMap<string, Mark> = new Map([
  ['strong', 'bold'],
  ['b', 'bold'],
  ['em', 'italic'],
  ['i', 'italic'],
  ['u', 'underline'],
  ['s', 'strike'],
  ['code', 'code'],
]);

/** Formatted blocks for writers that have no HTML of their own, such as Word documents and slides. */
export function htmlToBlocks(html: string, resolve?: LinkResolver): RichBlock[] {
  const builder = new BlockBuilder(resolve);
  for (const token of wholeElements(tokenize(html))) builder.add(token);
  return builder.finish();
}

class BlockBuilder {
  private readonly blocks: RichBlock[] = [];
  private open: RichBlock | null = null;
  private readonly lists: { ordered: boolean; count: number }[] = [];
  private readonly links: (string | null)[] = [];
  private readonly marks: Record<Mark, number> = { bold: 0, italic: 0, underline: 0, strike: 0, code: 0 };
  private preformatted = false;

  constructor(private readonly resolve?: LinkResolver) {}

  add(token: HtmlToken): void {
    if (token.kind === 'text') this.addText(token.text);
    else if (token.kind === 'open') this.openTag(token.tag, token.attrs);
    else this.closeTag(token.tag);
  }

  finish(): RichBlock[] {
    for (const block of this.blocks) {
      const last = block.runs.at(-1);
      if (last && block.kind !== 'code') last.text = last.text.trimEnd();
      block.runs = block.runs.filter((run) => run.text);
    }
    return this.blocks.filter((block) => block.runs.length > 0);
  }

  private addText(text: string): void {
    const collapsed = this.preformatted ? text : text.replace(/\s+/g, ' ');
    this.addRun(this.preformatted || this.open?.runs.length ? collapsed : collapsed.trimStart());
  }

  private addRun(text: string): void {
    if (!text) return;
    const run: RichRun = { text };
    for (const mark of new Set(MARKS.values())) if (this.marks[mark] > 0) run[mark] = true;
    const href = this.links.at(-1);
    if (href) run.href = href;

    const { runs } = this.open ?? this.start({ kind: 'paragraph', level: 0 });
    const last = runs.at(-1);
    if (last && sameLook(last, run)) last.text += text;
    else runs.push(run);
  }

  private openTag(tag: string, attrs: Record<string, string>): void {
    const mark = MARKS.get(tag);
    if (mark) {
      if (mark !== 'code' || !this.preformatted) this.marks[mark] += 1;
    } else if (tag === 'p') {
      const waiting = this.open && ['item', 'quote'].includes(this.open.kind) && !this.open.runs.length;
      if (!waiting) this.start(this.lists.length ? this.item() : { kind: 'paragraph', level: 0 });
    } else if (/^h[1-4]$/.test(tag)) {
      this.start({ kind: 'heading', level: Number(tag[1]) });
    } else if (tag === 'blockquote') {
      this.start({ kind: 'quote', level: 0 });
    } else if (tag === 'pre') {
      this.start({ kind: 'code', level: 0 });
      this.preformatted = true;
    } else if (tag === 'ul' || tag === 'ol') {
      this.open = null;
      this.lists.push({ ordered: tag === 'ol', count: 0 });
    } else if (tag === 'li') {
      const list = this.lists.at(-1);
      if (list) list.count += 1;
      this.start(this.item());
    } else if (tag === 'br') {
      this.addRun('\n');
    } else if (tag === 'a') {
      this.links.push(linkTarget(attrs, this.resolve));
    }
  }

  private closeTag(tag: string): void {
    const mark = MARKS.get(tag);
    if (mark) {
      if (mark !== 'code' || !this.preformatted) this.marks[mark] = Math.max(0, this.marks[mark] - 1);
    } else if (tag === 'a') {
      this.links.pop();
    } else if (/^(?:p|h[1-4]|blockquote|pre|ul|ol|li)$/.test(tag)) {
      this.open = null;
      if (tag === 'pre') this.preformatted = false;
      if (tag === 'ul' || tag === 'ol') this.lists.pop();
    }
  }

  private item(): Omit<RichBlock, 'runs'> {
    const list = this.lists.at(-1);
    if (!list) return { kind: 'item', level: 0, ordered: false };
    return { kind: 'item', level: this.lists.length - 1, ordered: list.ordered, index: list.count };
  }

  private start(block: Omit<RichBlock, 'runs'>): RichBlock {
    this.open = { ...block, runs: [] };
    this.blocks.push(this.open);
    return this.open;
  }
}

function sameLook(a: RichRun, b: RichRun): boolean {
  return a.href === b.href && [...MARKS.values()].every((mark) => a[mark] === b[mark]);
}
