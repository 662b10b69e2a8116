import type { IParagraphOptions } from 'docx';
import type { RichBlock } from '../richtext';
import type { WordContext } from './context';
import { rule, shade } from './looks';
import { isBlockRightToLeft, runs } from './runs';
import { BULLETS, DEEPEST_LEVEL, NUMBERS } from './styles';

export function blockParagraphs(
  context: WordContext,
  blocks: readonly RichBlock[],
  indent = 0,
): IParagraphOptions[] {
  const instances = listInstances(blocks, context.newList);
  return blocks.map((block, at) => {
    const { kind, level, ordered } = block;
    const left = kind === 'item' ? indent + 360 * (level + 1) : indent;
    const shared = {
      children: runs(context, block.runs),
      bidirectional: isBlockRightToLeft(block),
      indent: indent ? { left } : undefined,
    };
    if (kind !== 'item') return { ...shared, ...blockLook(block), spacing: { after: 80 } };
    const reference = ordered ? NUMBERS : BULLETS;
    const numbering = { reference, level: Math.min(level, DEEPEST_LEVEL), instance: instances[at] };
    return { ...shared, numbering };
  });
}

function blockLook({ kind, level }: RichBlock): IParagraphOptions {
  if (kind === 'heading') return { heading: level <= 2 ? 'Heading4' : 'Heading5' };
  if (kind === 'code') return { shading: shade('F1F5F9') };
  return kind === 'quote' ? { border: { left: rule(12, 'CBD5E1', 8) } } : {};
}

/**
 * The numbering instance of each block. Word restarts a level only after a numbered item above it, so
 * every other numbered list needs an instance of its own.
 */
function listInstances(blocks: readonly RichBlock[], newList: () => number): number[] {
  const open: { instance: number; index: number }[] = [];
  return blocks.map(({ kind, ordered, level, index = 1 }, at) => {
    open.length = kind === 'item' ? level + (ordered ? 1 : 0) : 0;
    if (!ordered) return 0;
    const before = blocks[at - 1];
    const parent = before?.level === level - 1 && level <= DEEPEST_LEVEL ? open[level - 1] : undefined;
    const own = open[level];
    // Empty items are dropped, so a list's first block need not have index 1.
    const instance = own && index > own.index ? own.instance : (parent?.instance ?? newList());
    open[level] = { instance, index };
    return instance;
  });
}
