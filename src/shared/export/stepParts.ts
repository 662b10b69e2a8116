import type { BlockPosition } from '../records';
import type { ExportCallout, ExportStep } from './document';

/** How a format writes each part of a step. */
interface PartWriter<Part> {
  callout(callout: ExportCallout): Part;
  heading(): Part;
  text(): Part;
  picture(): Part;
  choices(): Part;
}

/** Places with nothing but the heading's end or the text's end between them. */
const SAME_PLACE: Partial<Record<BlockPosition, BlockPosition>> = {
  'after-title': 'before-description',
  'before-image': 'after-description',
};

/**
 * A step's parts in reading order: those up to its heading, its text and its picture, which pages may set side by
 * side. Articles keep the callouts between two of these in the order in which the person added them.
 */
export function stepParts<Part>(
  { blocks }: Pick<ExportStep, 'blocks'>,
  write: PartWriter<Part>,
  article = false,
): [head: Part[], text: Part[], picture: Part[]] {
  const at = (place: BlockPosition) =>
    blocks
      .filter(({ position }) => ((article && SAME_PLACE[position]) || position) === place)
      .map(write.callout);
  return [
    [...at('before-title'), write.heading()],
    [...at('after-title'), ...at('before-description'), write.text(), ...at('after-description')],
    [...at('before-image'), write.picture(), ...at('after-image'), write.choices()],
  ];
}
