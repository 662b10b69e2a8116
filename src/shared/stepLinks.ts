/** A link in a guide's texts that leads to one of its steps is this and the step's id. */
export const STEP_LINK_PREFIX = 'step:';

/** The id of the step that an address leads to. */
export function linkedStep(address: string): string | null {
  return address.startsWith(STEP_LINK_PREFIX) ? address.slice(STEP_LINK_PREFIX.length) : null;
}
