import type { CaptureDetails } from '../../capture';
import { detailsForOthers, titleForAi } from '../../capture/forOthers';
import { htmlToText } from '../../export/richtext';
import type { Step } from '../../records';
import { extractJson } from './extractJson';
import { type AiPrompt, lines, styleLine, type WritingStyle } from './prompt';
import { clean, plain } from './text';

/** The facts about one step, as plain text. */
interface StepContext {
  guideTitle: string;
  number: string;
  title: string;
  description: string;
  previous: string | null;
  next: string | null;
  element: string | null;
  app: string | null;
  url: string | null;
  typed: string | null;
  hasScreenshot: boolean;
  /** What was said aloud while this step was recorded. */
  narration: string | null;
  /** The screenshot of the step before goes along. */
  previousScreen: boolean;
}

interface StepWriterOptions extends WritingStyle {
  titles: boolean;
  descriptions: boolean;
  alt: boolean;
}

interface StepAnswer {
  title: string;
  description: string;
  alt: string;
}

function typedText(typed: CaptureDetails['typed']): string | null {
  if (!typed) return null;
  if (typed.secret) return '(a password; never mention it)';
  return typed.text || '(text omitted for privacy; do not infer it)';
}

export function stepContext(
  step: Step,
  guideTitle: string,
  number: string,
  before: Step | null,
  after: Step | null,
  hasScreenshot: boolean,
  extras: { narration?: string | null; previousScreen?: boolean } = {},
): StepContext {
  const { element, app, url, typed } = detailsForOthers(step) ?? {};
  return {
    guideTitle,
    number,
    title: titleForAi(step),
    description: htmlToText(step.description),
    previous: (before && titleForAi(before)) || null,
    next: (after && titleForAi(after)) || null,
    element: element?.name ? `${element.controlType || 'control'} named "${element.name}"` : null,
    app: app || null,
    url: url || null,
    typed: typedText(typed),
    hasScreenshot,
    narration: extras.narration?.trim() || null,
    previousScreen: hasScreenshot && Boolean(extras.previousScreen),
  };
}

function screenshotLine({ hasScreenshot, previousScreen }: StepContext): string {
  if (!hasScreenshot) return 'No screenshot is available.';
  return previousScreen
    ? 'The second screenshot shows the screen at this step; the first shows it just before.'
    : 'The screenshot shows the screen at the moment of the step; the click is marked.';
}

export function stepWriterPrompt(ctx: StepContext, opts: StepWriterOptions): AiPrompt {
  return {
    system: lines(
      'You write steps for software how-to guides that people follow while looking at their screen.',
      styleLine(opts),
      'Title: one imperative instruction, at most 80 characters, e.g. Click "Save" in the toolbar. Put on-screen labels in double quotes. No trailing period.',
      'Description: one or two short sentences that add useful context (where the control is, what happens next, why). Use an empty string when there is nothing useful to add. Plain text, no Markdown.',
      'Only describe what the screenshot and the context show; never invent features.',
      ctx.narration &&
        'The narration is what the user said aloud while recording. It shows what they meant and their own words for controls. It can be wrong or off-topic, so the screenshots win over it. Never repeat anything personal from it.',
      ctx.previousScreen &&
        'You get two screenshots: first the screen before this step, then the screen at this step. The difference between them is what the user did. Describe that action (what was clicked, typed or chosen), not the whole screen.',
      'Never repeat personal or sensitive data visible on the screen (names, email addresses, numbers, addresses, tokens). Blurred or pixelated areas were hidden by the user; do not guess what they contain.',
      opts.alt &&
        'Alt: one plain sentence, at most 150 characters, saying what the screenshot shows for someone who cannot see it: which screen or dialog, and the control the step is about. Do not start with "Screenshot of" or "Image of".',
      `Reply with only JSON: {"title": "...", "description": "..."${opts.alt ? ', "alt": "..."' : ''}}`,
    ),
    text: lines(
      `Guide: ${ctx.guideTitle || '(untitled)'}`,
      `This is step ${ctx.number || '(unnumbered)'}.`,
      ctx.previous ? `Previous step: ${ctx.previous}` : 'This is the first step.',
      ctx.next && `Next step: ${ctx.next}`,
      ctx.app && `App: ${ctx.app}`,
      ctx.url && `Web page: ${ctx.url}`,
      ctx.element && `The user clicked a ${ctx.element}.`,
      ctx.typed && `The user typed: ${ctx.typed}`,
      ctx.title ? `Current title: ${ctx.title}` : 'There is no title yet.',
      ctx.description && `Current description: ${ctx.description}`,
      screenshotLine(ctx),
      ctx.narration && `Narration while recording this step: "${ctx.narration.replaceAll('"', "'")}"`,
      !opts.titles && 'Keep the current title (return it unchanged).',
      !opts.descriptions && 'Keep the current description (return it unchanged).',
    ),
  };
}

export function parseStepAnswer(answer: string): StepAnswer {
  const json = extractJson(answer);
  const title = clean(json.title, 120).replace(/\.$/, '');
  if (!title) throw new Error('The AI answer had no title');
  return { title, description: plain(json.description, 1200), alt: clean(json.alt, 300) };
}

export function parseAltAnswer(answer: string): string {
  const alt = clean(extractJson(answer).alt, 300);
  if (!alt) throw new Error('The AI answer had no alt text');
  return alt;
}
