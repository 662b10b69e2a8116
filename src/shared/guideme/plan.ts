import { usableOutline } from '../capture/markers';
import { branchCondition } from '../export/branches';
import { htmlToText } from '../export/richtext/plainText';
import type { Step } from '../records';
import { numberedForReaders } from '../stepLinks';
import { pictureOf } from '../stepPicture';
import { exportableSteps, flattenSteps } from '../steptree';
import type { GuideMeChoice, GuideMeStep, GuideMeTarget } from '.';

/** The screenshot's size is not stored, so only the control's own bounds are judged. */
const ANY_IMAGE = { width: 1_000_000, height: 1_000_000 };

/** The shortest mask that stands for sensitive text. Three bullets may be a "more" button. */
const MASK = '••••';

/** The steps of a walk, chosen and numbered as in an export. */
export function guideMePlan(steps: readonly Step[]): GuideMeStep[] {
  const kept = new Map(exportableSteps(steps).map((step) => [step.id, step]));
  const outline = flattenSteps([...kept.values()]).map(({ id, number }) => ({ step: kept.get(id)!, number }));
  const destinations = new Map(outline.map(({ step, number }) => [step.id, `step ${number || step.title}`]));
  destinations.set('end', 'finish');
  const numbered = numberedForReaders(steps);

  return outline.map(({ step, number }) => {
    const bounds = usableOutline(step.capture?.element?.bounds ?? null, ANY_IMAGE);
    return {
      id: step.id,
      number,
      title: step.title,
      text: htmlToText(numbered(step.description)),
      picture: pictureOf(step),
      target: targetOf(step),
      recordedSize: bounds && { width: bounds.width, height: bounds.height },
      recordedPlace: bounds && { x: bounds.x, y: bounds.y },
      typed: !!step.capture?.typed,
      content: step.settings.contentBlock,
      choices: choicesOf(step, destinations),
    };
  });
}

function targetOf({ capture, settings }: Step): GuideMeTarget | null {
  const name = capture?.element?.name?.trim();
  // No control on the screen has a masked name.
  if (!name || name.includes(MASK) || settings.contentBlock) return null;
  const { app = '', url, element } = capture ?? {};
  const { controlType = '', isInPage } = element ?? {};
  return { name, controlType, app, isInBrowser: !!url, isInPage };
}

function choicesOf({ settings }: Step, destinations: ReadonlyMap<string, string>): GuideMeChoice[] {
  return (settings.branches ?? [])
    .filter(({ label, target }) => label.trim() && destinations.has(target))
    .map(({ label, target }) => ({
      label: `${branchCondition(label)} → ${destinations.get(target)}`,
      target,
    }));
}
