import type { ExportStep } from './document';
import type { TemplateBody } from './template';

/** Characters. */
const FEW_WORDS = 300;

/**
 * A text section or a step with sub-steps stands above what follows as a heading when it has nothing below its title but
 * a few words. Text sections in a row are texts of their own, and a page break that the person set ends such a text.
 */
export function isHeading(steps: readonly ExportStep[], at: number): boolean {
  const { content, text, image, blocks, branches, depth } = steps[at]!;
  const next = steps[at + 1];
  const hasSubSteps = next !== undefined && next.depth > depth;
  if (!content && !hasSubSteps) return false;
  if (image || branches.length > 0 || blocks.some(({ position }) => position !== 'before-title'))
    return false;
  if (!text) return true;
  return text.length < FEW_WORDS && next !== undefined && !next.newPage && !(content && next.content);
}

/** The headings right above a step. */
export function headingsAbove(steps: readonly ExportStep[], at: number): ExportStep[] {
  let first = at;
  while (first > 0 && isHeading(steps, first - 1) && steps[first - 1]!.depth <= steps[at]!.depth) first -= 1;
  return steps.slice(first, at);
}

/**
 * The steps that start a page, by themselves or because the design gives each numbered top-level step a page. A page
 * break never parts a heading from what follows it.
 */
export function pageStarts(
  steps: readonly ExportStep[],
  flow: TemplateBody['flow'],
): ReadonlySet<ExportStep> {
  const topLevel = steps.filter(({ depth, number }) => depth === 0 && number);
  const onOwnPage = new Set(flow === 'one-per-page' ? topLevel.slice(1) : []);
  return new Set(
    steps.flatMap((step, at) =>
      step.newPage || onOwnPage.has(step) ? [headingsAbove(steps, at)[0] ?? step] : [],
    ),
  );
}
