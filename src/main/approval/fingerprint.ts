import { hash } from 'node:crypto';
import type { Guide, SharedStepLink } from '@shared/records';
import { flattenSteps } from '@shared/steptree';
import { type StepContent, UNCHANGED_SETTINGS } from '../db/stepContent';

export const sha256 = (text: string) => hash('sha256', text);

const UNCHANGED_JSON = JSON.stringify(UNCHANGED_SETTINGS);

type LinkOf = (step: Pick<StepContent, 'id' | 'settings'>) => SharedStepLink | null;

/** The stamp of a linked copy also changes when its set only gets another name, or an approval of its own. */
const linkWithoutStamp: LinkOf = ({ settings }) =>
  settings.sharedFrom && { ...settings.sharedFrom, stamp: '' };

/** Without what is only kept for the next update of the copy. Earlier versions also kept when a step had left it. */
function linkTo(link: (SharedStepLink & { leftAt?: string }) | null): Partial<SharedStepLink> | null {
  if (!link) return null;
  const { original, leftAt, ...told } = link;
  return told;
}

/**
 * What an approval vouches for; `context` is the JSON text of the global placeholders. Stored approvals hold
 * this digest, so the hashed text must never change: every approved guide would show as changed.
 */
export function contentFingerprint(
  guide: Guide,
  steps: readonly StepContent[],
  context: string,
  linkOf = linkWithoutStamp,
): string {
  const byId = new Map(steps.map((step) => [step.id, step]));
  const head = JSON.stringify({
    context: context === 'null' || context === '[]' ? undefined : context,
    title: guide.title,
    description: guide.description,
    sop: guide.settings.sop,
    placeholders: guide.settings.placeholders,
  });
  // Joined by hand, so that the settings most steps share are serialised once.
  const rows = flattenSteps(steps).map(({ id, parentId }) => {
    const step = byId.get(id)!;
    const { title, description, skipped, imagePath, crop, click, annotations, settings } = step;
    const sharedFrom = linkTo(linkOf(step));
    const isUnchanged = settings === UNCHANGED_SETTINGS && !sharedFrom;
    const row = JSON.stringify([
      id,
      parentId,
      title,
      description,
      skipped,
      imagePath,
      crop,
      click,
      annotations,
    ]);
    return `${row.slice(0, -1)},${isUnchanged ? UNCHANGED_JSON : JSON.stringify({ ...settings, sharedFrom })}]`;
  });
  return sha256(`${head.slice(0, -1)},"steps":[${rows.join(',')}]}`);
}
