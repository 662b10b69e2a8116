import { isAutoTitle } from '@shared/ai/prompts';
import type { TitleTemplates } from '@shared/capture/preferences';
import { htmlToText } from '@shared/export/richtext';
import type { Step } from '@shared/records';
import { numberedForReaders } from '@shared/stepLinks';
import { flattenSteps } from '@shared/steptree';
import type { VideoHints } from '../videoHints';

export type WriterMode = 'write' | 'improve';

export interface WriterOptions {
  steps: 'selected' | 'all';
  what: 'both' | 'titles' | 'descriptions';
  keepMine: boolean;
  alt: boolean;
  hideSensitive: boolean;
  screenBefore: boolean;
  introduction: boolean;
  /** The steps whose titles are wanted even where the person wrote them. */
  titlesOf: readonly string[];
}

export interface Candidate {
  step: Step;
  number: string;
}

/** The texts are the step's own until an answer arrives. The description is plain text. */
export interface SuggestionRow extends Candidate {
  wantTitle: boolean;
  wantDescription: boolean;
  wantAlt: boolean;
  state: 'kept' | 'waiting' | 'working' | 'done' | 'error';
  title: string;
  description: string;
  alt: string;
  include: boolean;
  error?: string;
}

export function defaultOptions(
  mode: WriterMode,
  stepIds: readonly string[],
  hints?: VideoHints,
  titlesOf: readonly string[] = [],
): WriterOptions {
  return {
    steps: stepIds.length > 0 ? 'selected' : 'all',
    what: 'both',
    keepMine: mode === 'write',
    alt: mode === 'write',
    hideSensitive: Boolean(hints),
    screenBefore: hints?.clicks === false,
    introduction: Boolean(hints) && mode === 'write',
    titlesOf,
  };
}

export function candidatesOf(steps: Step[]): Candidate[] {
  const numbered = numberedForReaders(steps);
  const byId = new Map(steps.map((step) => [step.id, { ...step, description: numbered(step.description) }]));
  return flattenSteps(steps)
    .map(({ id, number }) => ({ step: byId.get(id)!, number }))
    .filter(({ step }) => !step.settings.contentBlock && !step.settings.sharedFrom);
}

export function planRow(
  { step, number }: Candidate,
  options: WriterOptions,
  templates: TitleTemplates,
): SuggestionRow {
  const { what, keepMine } = options;
  const texts = { title: step.title, description: htmlToText(step.description), alt: step.settings.altText };
  const replacesTitle =
    !keepMine || options.titlesOf.includes(step.id) || isAutoTitle(texts.title, templates);
  const wantTitle = what !== 'descriptions' && replacesTitle;
  const wantDescription = what !== 'titles' && (!keepMine || !texts.description);
  const wantAlt = options.alt && Boolean(step.imagePath) && (!keepMine || !texts.alt.trim());
  const state = wantTitle || wantDescription || wantAlt ? 'waiting' : 'kept';
  return { step, number, wantTitle, wantDescription, wantAlt, state, ...texts, include: false };
}

export const isIncluded = (row: SuggestionRow) => row.include && row.state === 'done';
