import { isAutoTitle } from '../ai/prompts/autoTitle';
import { isBlur } from '../annotations';
import type { TitleTemplates } from '../capture/preferences';
import { htmlToText } from '../export/richtext';
import { textOr } from '../json';
import type { Guide, Step } from '../records';
import { detectSensitive, normalizeOcr, SENSITIVE_KINDS } from '../sensitive';
import { HIDDEN, isScanned } from '../sensitive/readableText';
import { linkedSteps } from '../stepLinks';

export type HealthSeverity = 'error' | 'warning' | 'tip';
export type HealthFix = 'blur' | 'open' | 'write-steps' | 'write-intro' | 'title';

export interface CheckedGuide {
  guide: Guide;
  /** The steps that are exported, in outline order. */
  ordered: Step[];
  /** The same without content blocks. */
  real: Step[];
  titles: TitleTemplates;
}

export type Rule = { id: string; severity: HealthSeverity; detail: string; fix: HealthFix } & (
  | { title: string; holds: (checked: CheckedGuide) => boolean }
  | { title: [one: string, several: string, ending?: string]; steps: (checked: CheckedGuide) => Step[] }
);

const KINDS = SENSITIVE_KINDS.map(({ kind }) => kind);
const MAX_TITLE = 90;

const where =
  (test: (step: Step, checked: CheckedGuide) => unknown) =>
  (checked: CheckedGuide): Step[] =>
    checked.real.filter((step) => test(step, checked));

const hasBlur = (step: Step) => step.annotations.some(isBlur);
const comparableTitle = (step?: Step) => step?.title.trim().toLowerCase();

/**
 * While nothing is blurred, personal info is found in the text itself. But that stays masked after its blurs are removed until
 * it is read again, and meanwhile hides what is in sight.
 */
const isUnscanned = (step: Step) =>
  step.ocrText === null || (hasBlur(step) ? !isScanned(step.ocrText) : step.ocrText.includes(HIDDEN));

function withDeadEnds({ ordered }: CheckedGuide): Step[] {
  const targets = new Set(['end', ...ordered.map((step) => step.id)]);
  return ordered.filter(({ description, settings }) => {
    const texts = [description, ...settings.textBlocks.map((callout) => callout.description)];
    return (
      settings.branches.some(({ label, target }) => !textOr(label, '').trim() || !targets.has(target)) ||
      texts.flatMap(linkedSteps).some((id) => !targets.has(id))
    );
  });
}

/** Issues of one severity are listed in this order. */
export const RULES: Rule[] = [
  {
    id: 'step-sensitive',
    severity: 'error',
    title: ['A screenshot shows', 'screenshots show', ' personal info'],
    detail: 'Emails, phone or card numbers, keys or similar are visible and not blurred.',
    fix: 'blur',
    steps: where(
      (step) => step.ocrText && !hasBlur(step) && detectSensitive(normalizeOcr(step.ocrText), KINDS).length,
    ),
  },
  {
    id: 'step-typed-sensitive',
    severity: 'error',
    title: ['A step types', 'steps type', ' personal info that isn’t blurred'],
    detail:
      'Dovra couldn’t find it in the screenshot to blur it. Check this screenshot and the ones after it, and blur it by hand.',
    fix: 'open',
    steps: where((step) => step.imagePath && step.capture?.typed?.text?.includes('•') && !hasBlur(step)),
  },
  {
    id: 'step-unscanned',
    severity: 'tip',
    title: ['A screenshot hasn’t', 'screenshots haven’t', ' been checked for personal info'],
    detail: 'Scan them to find and blur emails, numbers and keys before sharing.',
    fix: 'blur',
    steps: where((step) => step.imagePath && isUnscanned(step)),
  },
  {
    id: 'step-branch',
    severity: 'warning',
    title: [
      'A step has a choice or link that leads nowhere',
      'steps have choices or links that lead nowhere',
    ],
    detail:
      'A choice has no condition, or a choice or link goes to a step that is skipped or was deleted. Fix or remove it.',
    fix: 'open',
    steps: withDeadEnds,
  },
  {
    id: 'step-alt',
    severity: 'tip',
    title: ['A screenshot has', 'screenshots have', ' no alt text'],
    detail:
      'Screen readers then read the step title instead. The AI step writer can describe each screenshot.',
    fix: 'write-steps',
    steps: where((step) => step.imagePath && !step.settings.altText.trim()),
  },
  {
    id: 'guide-empty',
    severity: 'error',
    title: 'This guide has no steps yet',
    detail: 'Capture steps or add screenshots.',
    fix: 'open',
    holds: ({ real }) => real.length === 0,
  },
  {
    id: 'step-untitled',
    severity: 'error',
    title: ['A step has', 'steps have', ' no title'],
    detail: 'Readers rely on step titles to know what to do.',
    fix: 'write-steps',
    steps: where(({ title }) => !title.trim()),
  },
  {
    id: 'step-generic',
    severity: 'warning',
    title: ['A step has', 'steps have', ' an automatic title'],
    detail: 'Titles like “Click here” were made during capture. Specific titles are easier to follow.',
    fix: 'write-steps',
    steps: where(({ title }, { titles }) => title.trim() && isAutoTitle(title, titles)),
  },
  {
    id: 'step-empty',
    severity: 'warning',
    title: ['A step is', 'steps are', ' empty'],
    detail: 'No screenshot, description or callout.',
    fix: 'open',
    steps: where(
      (step) => !step.imagePath && !htmlToText(step.description) && !step.settings.textBlocks.length,
    ),
  },
  {
    id: 'step-repeat',
    severity: 'warning',
    title: ['A step repeats', 'steps repeat', ' the step before'],
    detail: 'Two steps in a row with the same title often mean a double click was captured.',
    fix: 'open',
    steps: ({ real }) =>
      real.filter((step, at) => step.title.trim() && comparableTitle(step) === comparableTitle(real[at - 1])),
  },
  {
    id: 'step-long',
    severity: 'tip',
    title: ['A step title is', 'step titles are', ' long'],
    detail: 'Keep titles to one short instruction; move detail into the description.',
    fix: 'write-steps',
    steps: where(({ title }) => title.length > MAX_TITLE),
  },
  {
    id: 'guide-intro',
    severity: 'tip',
    title: 'No introduction',
    detail: 'A sentence on what the guide achieves helps readers know they’re in the right place.',
    fix: 'write-intro',
    holds: ({ guide, real }) => real.length > 0 && !htmlToText(guide.description),
  },
  {
    id: 'guide-title',
    severity: 'warning',
    title: 'The guide has no title',
    detail: 'Name it after what it helps someone do.',
    fix: 'title',
    holds: ({ guide }) => !guide.title.trim() || guide.title === 'Untitled',
  },
];
