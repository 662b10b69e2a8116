import type { Annotation } from '../annotations';
import { textOr } from '../json';
import type { Guide, Step } from '../records';
import type { ReplaceField } from '.';

const FIELD_LABELS: Record<ReplaceField, string> = {
  'guide-title': 'Guide title',
  'guide-intro': 'Introduction',
  'step-title': 'title',
  'step-description': 'description',
  'callout-title': 'callout title',
  'callout-text': 'callout',
  'alt-text': 'alt text',
  choice: 'choice',
  'drawn-text': 'text on the screenshot',
};

/** One text that is searched. */
export interface ReplaceSpot {
  field: ReplaceField;
  /** Tells several texts of one field on the same step apart. */
  part: string;
  value: string;
}

export const isRich = (field: ReplaceField) => field === 'guide-intro' || field === 'step-description';

/** Names one text of one guide from finding to replacing. */
export function matchKey(guideId: string, stepId: string | null, field: ReplaceField, part = ''): string {
  return `${guideId}|${stepId ?? ''}|${field}|${part}`;
}

/** `number` is the step's outline number, or null for the guide's own texts. */
export function spotLabel(field: ReplaceField, number: string | null): string {
  if (number === null) return FIELD_LABELS[field];
  return `${number ? `Step ${number}` : 'Text section'} · ${FIELD_LABELS[field]}`;
}

/** Sees each text in reading order and returns what it should become. Finding and replacing share the walk. */
export type SpotVisitor = (spot: ReplaceSpot) => string;

type GuideTexts = Pick<Guide, 'title' | 'description'>;
export type StepTexts = Pick<Step, 'title' | 'description' | 'settings' | 'annotations'>;

export function mapGuideSpots({ title, description }: GuideTexts, visit: SpotVisitor): GuideTexts {
  return {
    title: visit({ field: 'guide-title', part: '', value: title }),
    description: visit({ field: 'guide-intro', part: '', value: description }),
  };
}

export function mapStepSpots(step: StepTexts, visit: SpotVisitor): StepTexts {
  const { settings } = step;
  // Choices and marks are not normalised on reading, so a text may be missing.
  const text = (field: ReplaceField, value: string, part = '') =>
    textOr(value, '') ? visit({ field, part, value }) : value;
  const drawn = (mark: Annotation, index: number) =>
    mark?.kind === 'text' || mark?.kind === 'callout'
      ? { ...mark, text: text('drawn-text', mark.text, mark.id || String(index)) }
      : mark;
  return {
    title: text('step-title', step.title),
    description: text('step-description', step.description),
    settings: {
      ...settings,
      textBlocks: settings.textBlocks.map((callout) => ({
        ...callout,
        title: text('callout-title', callout.title, callout.id),
        description: text('callout-text', callout.description, callout.id),
      })),
      altText: text('alt-text', settings.altText),
      branches: settings.branches.map((choice) => ({
        ...choice,
        label: text('choice', choice.label, choice.id),
      })),
    },
    annotations: step.annotations.map(drawn),
  };
}
