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

/** A link that says only a step's number, however it is formatted, and maybe a full stop. */
const NUMBERED_LINK = /(<a href="step:([^"]+)">(?:<\w+>)*[Ss]tep )\d+(?:\.\d+)*(?=(?:\.|<\/\w+>)*<\/a>)/g;

/** Rich text whose links name the steps that they lead to by their present numbers. */
export function renumberLinks(html: string, numberOf: (stepId: string) => string | undefined): string {
  return html.replace(NUMBERED_LINK, (link, start, id) => {
    const number = numberOf(id);
    return number ? start + number : link;
  });
}

/** Rich text whose links name steps by the same numbers as this one does, which may be older. */
export function numberedLike(html: string, other: string): string {
  const numbers = new Map<string, string>();
  for (const [link, start, id] of other.matchAll(NUMBERED_LINK)) numbers.set(id!, link.slice(start!.length));
  return renumberLinks(html, (id) => numbers.get(id));
}

/** The numbers that readers see, by the ids of the steps. */
export const readersNumbers = (steps: readonly Step[]): ReadonlyMap<string, string> =>
  new Map(flattenSteps(exportableSteps(steps)).map(({ id, number }) => [id, number]));

/** The same for texts whose links may be lost: later nobody can tell that the numbers were those of the editor. */
export function numberedForReaders(steps: readonly Step[]): (html: string) => string {
  const numbers = readersNumbers(steps);
  return (html) => renumberLinks(html, (id) => numbers.get(id));
}

/** The ids of copied steps, by those of their originals. */
export type StepCopies = ReadonlyMap<string, string>;

type CopyOf = Pick<StepCopies, 'get'>;

/** Rich text whose links to copied steps lead to the copies. */
export function relinkText(html: string, copies: CopyOf): string {
  return html.replace(/(\shref\s*=\s*["']?step:)([^"'\s>]+)/gi, (link, start, id) => {
    const copy = copies.get(id);
    return copy === undefined ? link : start + copy;
  });
}

/** The step with everything that names other steps, such as links and choices, naming the copies. */
export function relinkStep<T extends Pick<Step, 'description' | 'settings'>>(step: T, copies: CopyOf): T {
  const { textBlocks, branches, sharedFrom } = step.settings;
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
      sharedFrom: sharedFrom?.behind ? { ...sharedFrom, behind: sharedFrom.behind.map(idOf) } : sharedFrom,
    },
  };
}
