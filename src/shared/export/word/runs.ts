import { ExternalHyperlink, InternalHyperlink, type IRunOptions, type ParagraphChild, TextRun } from 'docx';
import { textDirection } from '../direction';
import { externalLink } from '../office/externalLink';
import type { RichBlock, RichRun } from '../richtext';
import type { WordContext } from './context';

/** One run per line of the text, with line breaks between. */
export function lineRuns(text: string, look: IRunOptions = {}): TextRun[] {
  const rightToLeft = isRightToLeft(text);
  return text
    .split(/\r?\n/)
    .map((line, at) => new TextRun({ rightToLeft, ...look, text: line, break: at > 0 ? 1 : 0 }));
}

/** A text in a paragraph of the other direction. LibreOffice heeds only these marks there, not those of the runs. */
export function embedded(text: string): string {
  return isRightToLeft(text) ? `\u202b${text}\u202c` : text;
}

/** Undefined leaves a paragraph or run without the mark. */
export const isRightToLeft = (text: string) => textDirection(text) === 'rtl' || undefined;

export const isBlockRightToLeft = ({ runs }: RichBlock) =>
  isRightToLeft(runs.map(({ text }) => text).join(''));

/** In `color`, a text on a plate, links are told by their line alone. */
export function runs(context: WordContext, list: readonly RichRun[], color?: string): ParagraphChild[] {
  return list.flatMap(({ text, bold, italic, underline, strike, code, href }): ParagraphChild[] => {
    const anchor = href?.startsWith('#') ? context.bookmarks.get(href.slice(1)) : undefined;
    const link = externalLink(href);
    const children = lineRuns(text, {
      bold,
      italics: italic,
      strike,
      font: code && 'Consolas',
      underline: underline || anchor || link ? { type: 'single' } : undefined,
      color: color ?? (anchor || link ? context.ink : undefined),
    });
    if (anchor) return [new InternalHyperlink({ anchor, children })];
    return link ? [new ExternalHyperlink({ link, children })] : children;
  });
}
