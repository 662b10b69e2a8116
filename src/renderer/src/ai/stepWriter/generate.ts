import { parseStepAnswer, type SummaryAnswer, stepContext, stepWriterPrompt } from '@shared/ai/prompts';
import { isRefusal } from '@shared/ai/refusals';
import type { AiPreferences } from '@shared/ai/types';
import { lacksName } from '@shared/capture/forOthers';
import type { Guide } from '@shared/records';
import { runPool } from '@shared/runPool';
import { readersNumbers } from '@shared/stepLinks';
import { waitForScans } from '@/export/waitForScans';
import { errorMessage } from '@/lib/errorMessage';
import { useSettings } from '@/stores/settings';
import { writeIntroduction } from '../introduction';
import { aiScreenshot, ask } from '../requests';
import type { VideoHints } from '../videoHints';
import { type Candidate, candidatesOf, planRow, type SuggestionRow, type WriterOptions } from './plan';

export interface IntroSuggestion extends SummaryAnswer {
  include: boolean;
}

export interface Review {
  /** Null while the options are shown. */
  rows: SuggestionRow[] | null;
  intro: IntroSuggestion | null;
  /** Null when nothing runs. */
  stage: 'Hiding sensitive information' | 'Writing the steps' | 'Writing the introduction' | null;
  error: string;
}

export const noReview: Review = { rows: null, intro: null, stage: null, error: '' };

/** A change of the review, as React's state setters take it. */
export type ReviewChange = (review: Review) => Review;

export const changeRow =
  (id: string, patch: Partial<SuggestionRow>): ReviewChange =>
  (review) => ({
    ...review,
    rows: review.rows?.map((row) => (row.step.id === id ? { ...row, ...patch } : row)) ?? null,
  });

interface Generation {
  guide: Guide;
  candidates: Candidate[];
  chosen: Candidate[];
  options: WriterOptions;
  hints?: VideoHints;
  signal: AbortSignal;
  update: (change: ReviewChange) => void;
}

const AT_ONCE = 2;
/** Without an answer between them: a provider that is busy for a moment refuses one now and then. */
const MOST_REFUSALS = 2;

/** Writes the suggestions, reporting through `update` until the signal fires. */
export async function generate(run: Generation): Promise<void> {
  const { guide, options, signal } = run;
  const { ai, capture } = useSettings.getState().settings;
  const update = (change: ReviewChange) => signal.aborted || run.update(change);
  const show = (patch: Partial<Review>) => update((review) => ({ ...review, ...patch }));
  const chosen = new Set(run.chosen.map(({ step }) => step.id));
  const plan = () =>
    candidates
      .filter(({ step }) => chosen.has(step.id))
      .map((each) => planRow(each, options, capture.autoTitles));
  const isWork = (row: SuggestionRow) => row.state === 'waiting';

  let { candidates } = run;
  let rows = plan();
  show({ ...noReview, rows });
  if (!rows.some(isWork)) return;

  const onProgress = () => show({ stage: 'Hiding sensitive information' });
  let numbers: ReadonlyMap<string, string>;
  show({ stage: 'Writing the steps' });
  try {
    // Blurs also tell which names are not sent, with and without screenshots.
    await waitForScans(guide.id, { signal, onProgress });
    if (ai.sendScreenshots && options.hideSensitive) {
      onProgress();
      // Not only the chosen steps: the screen before one of them may go along.
      await api.steps.scan(candidates.filter(({ step }) => step.imagePath).map(({ step }) => step.id));
    }
    const steps = await api.steps.list(guide.id);
    numbers = readersNumbers(steps);
    candidates = candidatesOf(steps);
    rows = plan();
  } catch (failure) {
    const error = `Nothing was sent. Dovra couldn’t check the screenshots for sensitive information first: ${errorMessage(failure)} Turn that option off to continue without it.`;
    show({ ...noReview, error });
    return;
  }

  show({ rows, stage: 'Writing the steps' });
  const written = new Map<string, Pick<SuggestionRow, 'title' | 'description'>>();
  const refused = new AbortController();
  let refusals = 0;
  const writeRow = async (row: SuggestionRow) => {
    const { id } = row.step;
    update(changeRow(id, { state: 'working' }));
    try {
      const texts = await writeStep(row, { ...run, candidates }, numbers, ai);
      refusals = 0;
      written.set(id, texts);
      update(changeRow(id, { ...texts, state: 'done', include: true }));
    } catch (error) {
      const message = errorMessage(error);
      update(changeRow(id, { state: 'error', error: message }));
      if (isRefusal(message) && ++refusals === MOST_REFUSALS) refused.abort(message);
    }
  };
  await runPool(rows.filter(isWork), AT_ONCE, writeRow, AbortSignal.any([signal, refused.signal]));

  if (refused.signal.aborted) {
    const error: string = refused.signal.reason;
    update((review) => ({
      ...review,
      error,
      rows: review.rows?.map((row) => (isWork(row) ? { ...row, state: 'error', error } : row)) ?? null,
    }));
  } else if (options.introduction) {
    show({ stage: 'Writing the introduction' });
    const steps = candidates.map(({ step }) => step);
    await writeIntroduction(guide, steps, signal, written).then(
      (intro) => show({ intro: { ...intro, include: true } }),
      (error) =>
        show({
          error: `The steps are ready, but the introduction couldn’t be written: ${errorMessage(error)}`,
        }),
    );
  }
  show({ stage: null });
}

async function writeStep(
  row: SuggestionRow,
  { guide, candidates, options, hints, signal }: Generation,
  numbers: ReadonlyMap<string, string>,
  ai: AiPreferences,
) {
  const { step, number, wantTitle, wantDescription, wantAlt } = row;
  const at = candidates.findIndex((other) => other.step.id === step.id);
  const before = candidates[at - 1]?.step ?? null;
  const after = candidates[at + 1]?.step ?? null;
  const image = ai.sendScreenshots ? await aiScreenshot(step) : null;
  const earlier = image && options.screenBefore && before ? await aiScreenshot(before) : null;

  const extras = { narration: hints?.narration[step.id], previousScreen: earlier !== null };
  const readersNumber = numbers.get(step.id) ?? number;
  const context = stepContext(step, guide.title, readersNumber, before, after, image !== null, extras);
  const wanted = { titles: wantTitle, descriptions: wantDescription, alt: wantAlt && image !== null };
  const prompt = stepWriterPrompt(context, { ...ai, ...wanted });
  const images = [earlier, image].filter((each) => each !== null);
  const answer = parseStepAnswer(
    await ask({ feature: 'ai.steps', ...prompt, images, maxTokens: 400 }, signal),
  );
  return {
    title: wantTitle && !lacksName(answer.title) ? answer.title : row.title,
    description: (wantDescription && answer.description) || row.description,
    alt: (wanted.alt && answer.alt) || row.alt,
  };
}
