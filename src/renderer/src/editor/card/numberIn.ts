import type { StepLinkTarget } from '@/components/richText/StepLinkMenu';

/** Tells the outline numbers of these steps by their ids. */
export function numberIn(steps: readonly Pick<StepLinkTarget, 'id' | 'number'>[]) {
  return (id: string) => steps.find((step) => step.id === id)?.number;
}
