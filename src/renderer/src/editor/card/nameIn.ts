import { stepName } from '@shared/stepLinks';
import type { StepLinkTarget } from '@/components/richText/StepLinkMenu';

/** Tells what links to these steps say, by their ids. */
export function nameIn(steps: readonly (Pick<StepLinkTarget, 'id' | 'number'> & { title?: string })[]) {
  return (id: string) => stepName(steps.find((step) => step.id === id));
}
