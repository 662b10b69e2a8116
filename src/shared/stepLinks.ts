import { escapeHtml } from './export/richtext/entities';
import type { Step } from './records';
import { exportableSteps, flattenSteps } from './steptree';

/** A link in a guide's texts that leads to one of its steps is this and the step's id. */
export const STEP_LINK_PREFIX = 'step:';

/** The id of the step that an address leads to. */
export function linkedStep(address: string): string | null {
  return address.startsWith(STEP_LINK_PREFIX) ? address.slice(STEP_LINK_PREFIX.length) : null;
}

/** What a link to a numbered step says, unless the person gives it other words. */
export const stepLinkText = (number: string) => `step ${number}`;

/** What such a link says once the guide has changed: a step without a number goes by its title, as in choices. */
export function stepName(step: { number: string; title?: string } | undefined): string {
  if (step?.number) return stepLinkText(step.number);
  return step?.title ? `“${step.title}”` : 'a step';
}

/**
 * A link that says only a step's number, however it is formatted, and maybe a full stop; or "a step", as a deleted one is
 * called until it is back.
 */
const NUMBERED_LINK =
  /(<a href="step:([^"]+)">(?:<\w+>)*)([Ss]tep \d+(?:\.\d+)*|[Aa] step)(?=(?:\.|<\/\w+>)*<\/a>)/g;

/** Rich text whose numbered links name the steps that they lead to as these are called now. */
export function renumberLinks(html: string, nameOf: (stepId: string) => string | undefined): string {
  return html.replace(NUMBERED_LINK, (_, start, id, written: string) => {
    const name = nameOf(id) ?? written;
    return start + escapeHtml(/^[AS]/.test(written) ? name[0]!.toUpperCase() + name.slice(1) : name);
  });
}

/** Rich text whose links name steps by the same numbers as this one does, which may be older. */
export function numberedLike(html: string, other: string): string {
  const names = new Map<string, string>();
  for (const [, , id, written] of other.matchAll(NUMBERED_LINK)) names.set(id!, written!.toLowerCase());
  return renumberLinks(html, (id) => names.get(id));
}

/** The numbers that readers see, by the ids of the steps. */
export const readersNumbers = (steps: readonly Step[]): ReadonlyMap<string, string> =>
  new Map(flattenSteps(exportableSteps(steps)).map(({ id, number }) => [id, number]));

/** The same for texts whose links may be lost: later nobody can tell that the numbers were those of the editor. */
export function numberedForReaders(steps: readonly Step[]): (html: string) => string {
  const numbers = readersNumbers(steps);
  const titles = new Map(steps.map(({ id, title }) => [id, title]));
  const nameOf = (id: string) => stepName({ number: numbers.get(id) ?? '', title: titles.get(id) });
  return (html) => renumberLinks(html, nameOf);
}

/** The ids of copied steps, by those of their originals. */
export type StepCopies = ReadonlyMap<string, string>;

type CopyOf = Pick<StepCopies, 'get'>;

const STEP_ADDRESS = /(\shref\s*=\s*["']?step:)([^"'\s>]+)/gi;

/** The ids of the steps that a rich text links to. */
export const linkedSteps = (html: string): string[] =>
  [...html.matchAll(STEP_ADDRESS)].map(([, , id]) => id!);

/** Rich text whose links to copied steps lead to the copies. */
export function relinkText(html: string, copies: CopyOf): string {
  return html.replace(STEP_ADDRESS, (link, start, id) => {
    const copy = copies.get(id);
    return copy === undefined ? link : start + copy;
  });
}

/** The step with everything that names other steps, such as links and choices, naming the copies. */
export function relinkStep<T extends Pick<Step, 'description' | 'settings'>>(step: T, copies: CopyOf): T {
  const { textBlocks, branches } = step.settings;
  const idOf = (id: string) => copies.get(id) ?? id;
  return {
    ...step,
    description: relinkText(step.description, copies),
    settings: {
      ...step.settings,
      textBlocks: textBlocks.map((block) => ({
        ...block,
        description: relinkText(block.description, copies),
      })),
      branches: branches.map((branch) => ({ ...branch, target: idOf(branch.target) })),
    },
  };
}
