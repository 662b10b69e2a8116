import type { ExportDocument, ExportStep } from './document';

/** "1 step" or "12 steps", content blocks not counted. */
export function stepCountText({ steps }: Pick<ExportDocument, 'steps'>): string {
  const count = steps.filter((step) => step.number).length;
  return `${count} ${count === 1 ? 'step' : 'steps'}`;
}

/** An untitled content block has no heading at all. */
export function stepTitle({ title, content }: Pick<ExportStep, 'title' | 'content'>): string {
  return title || (content ? '' : 'Untitled step');
}
