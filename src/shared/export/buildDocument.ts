import type { Size } from '../geometry';
import type { Guide, Step } from '../records';
import { linkedStep, numberedForReaders } from '../stepLinks';
import { exportableSteps, flattenSteps } from '../steptree';
import type { ExportBranch, ExportDocument, ExportImageRef, ExportStep } from './document';
import { hotspotFor, type PictureView, pictureArea } from './focus';
import { type PlaceholderSource, placeholderValues } from './placeholderValues';
import { fillPlaceholders, htmlToMarkdown, htmlToText, richFromTyped, sanitizeHtml } from './richtext';

export interface DocumentInput extends PlaceholderSource {
  guide: Guide;
  steps: readonly Step[];
  /** Only the first steps, for a preview. */
  limit?: number;
  /** The step's exported picture, or null when it has none. */
  image(step: Step): ExportImageRef | null;
  /** Size of the step's screenshot in pixels. */
  sourceSize(step: Step): Size | null;
  /** How the pictures were made; absent means plain: neither focused nor framed. */
  pictures?: PictureView;
}

const PLAIN: PictureView = { frame: false };

/** The guide as every exporter reads it. */
export function buildDocument(input: DocumentInput): ExportDocument {
  const whole = flattenSteps(exportableSteps(input.steps));
  const outline = whole.slice(0, input.limit);
  const numbers = new Map(outline.map((item) => [item.id, item.number]));
  const steps = new Map(input.steps.filter(({ id }) => numbers.has(id)).map((step) => [step.id, step]));
  const values = placeholderValues(input, whole.filter((item) => item.number).length);
  const numbered = numberedForReaders(input.steps);

  const fill = (text: string) => fillPlaceholders(text, values);
  const resolve = (href: string) => {
    const id = linkedStep(href);
    if (id === null) return href;
    return steps.has(id) ? `#step-${id}` : null;
  };
  const rich = (source: string) => {
    const html = fillPlaceholders(numbered(source), values, true);
    return {
      html: sanitizeHtml(html, resolve),
      markdown: htmlToMarkdown(html, resolve),
      text: htmlToText(html),
    };
  };

  const branchesOf = (step: Step): ExportBranch[] =>
    step.settings.branches.flatMap((branch): ExportBranch[] => {
      const label = fill(branch.label).trim();
      const target = steps.get(branch.target);
      if (!label || (!target && branch.target !== 'end')) return [];
      if (!target) return [{ label, target: null }];
      return [
        { label, target: { id: target.id, number: numbers.get(target.id)!, title: fill(target.title) } },
      ];
    });

  const exported = outline.map(({ id, number, depth }): ExportStep => {
    const step = steps.get(id)!;
    const { settings } = step;
    const title = fill(step.title);
    const image = settings.contentBlock ? null : input.image(step);
    const source = image && input.sourceSize(step);
    return {
      id,
      number,
      depth,
      title,
      ...rich(step.description),
      content: settings.contentBlock,
      newPage: settings.forceNewPage,
      blocks: settings.textBlocks.map((block) => {
        const { html, markdown } = rich(richFromTyped(block.description));
        return { type: block.type, position: block.position, title: fill(block.title), html, markdown };
      }),
      image,
      alt: fill(settings.altText).trim() || title.trim() || (number ? `Step ${number}` : 'Screenshot'),
      branches: branchesOf(step),
      hotspot: source && hotspotFor(step, source, pictureArea(step, source, input.pictures ?? PLAIN)),
    };
  });

  const intro = rich(input.guide.description);
  return {
    guideId: input.guide.id,
    title: fill(input.guide.title),
    introHtml: intro.html,
    introMarkdown: intro.markdown,
    introText: intro.text,
    date: input.date,
    steps: exported,
  };
}
