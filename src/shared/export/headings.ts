import type { ExportStep } from './document';

/** Characters. */
const FEW_WORDS = 300;

/** A text section of nothing but its title and a few words stands above the step after it as a heading. */
export function isHeading({ content, text, image, blocks, branches }: ExportStep): boolean {
  return content && !image && text.length < FEW_WORDS && blocks.length === 0 && branches.length === 0;
}

/** The headings right above a step. */
export function headingsAbove(steps: readonly ExportStep[], at: number): ExportStep[] {
  const belongs = (other: ExportStep | undefined) =>
    other !== undefined && isHeading(other) && other.depth <= steps[at]!.depth;
  let first = at;
  while (belongs(steps[first - 1])) first -= 1;
  return steps.slice(first, at);
}

/** The steps that start a page, so that a page break never parts a heading from what follows it. */
export function pageStarts(
  steps: readonly ExportStep[],
  breaks: (step: ExportStep) => boolean,
): ReadonlySet<ExportStep> {
  return new Set(steps.flatMap((step, at) => (breaks(step) ? [headingsAbove(steps, at)[0] ?? step] : [])));
}
