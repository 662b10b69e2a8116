import { externalLink } from '../office/externalLink';
import type { RichBlock } from '../richtext';
import { LINK_COLOR, TEXT_COLOR } from './shapes';
import type { SlideParagraph } from './slide';

/** A description as paragraphs of runs. Links within the guide become plain text. */
export function textRuns(blocks: readonly RichBlock[], size: number): SlideParagraph[] {
  return blocks.map(({ kind, level, ordered = false, runs }) => ({
    list: kind === 'item' ? { ordered, level } : undefined,
    spaceAfter: 6,
    runs: runs.map(({ text, bold, italic, strike, code, href }) => {
      const link = externalLink(href);
      return {
        text,
        size,
        color: link ? LINK_COLOR : TEXT_COLOR,
        bold: bold || kind === 'heading',
        italic,
        strike,
        font: code && 'Consolas',
        link,
      };
    }),
  }));
}
