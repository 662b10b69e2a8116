import { branchesHtml } from '../branches';
import { calloutHtml } from '../callouts';
import { followText } from '../direction';
import type { ExportDocument, ExportImageRef, ExportStep } from '../document';
import { escapeHtml, htmlToText } from '../richtext';
import { figureHtml } from '../stepHtml';
import { stepParts } from '../stepParts';
import { stepCountText, stepTitle } from '../stepTexts';
import { layout } from './layout';
import { crumbs, link, type SiteContext } from './navigation';
import type { SiteGuide } from './plan';
import { stepAnchor } from './stepAnchor';

interface GuidePageLinks {
  /** The neighbours in reading order. */
  prev: SiteGuide | null;
  next: SiteGuide | null;
  /** Relative to the guide page. */
  demo: string | null;
}

type ImageSrc = (image: ExportImageRef) => string;

export function renderGuidePage(
  ctx: SiteContext,
  guide: SiteGuide,
  doc: ExportDocument,
  imageSrc: ImageSrc,
  { prev, next, demo }: GuidePageLinks,
): string {
  const title = doc.title.trim() ? doc.title : guide.title;
  const count = stepCountText(doc);
  const body = [
    crumbs(ctx, guide.folderPath),
    `<article class="guide"><h1>${escapeHtml(title)}</h1>`,
    `<p class="meta">${count} · Updated ${escapeHtml(guide.updated)}</p>`,
    '<div class="actions">',
    demo && `<a class="button primary" href="${escapeHtml(demo)}">Try it step by step</a>`,
    '<button class="button print" type="button">Print</button></div>',
    doc.introHtml && `<div class="intro">${doc.introHtml}</div>`,
    ...doc.steps.map((step) => section(step, imageSrc)),
    '</article>',
    `<nav class="pager" aria-label="More guides">${pagerLink(ctx, prev, 'prev', 'Previous')}${pagerLink(ctx, next, 'next', 'Next')}</nav>`,
  ];
  return layout(ctx, {
    title,
    current: guide.url,
    body: followText(body.filter(Boolean).join('\n')),
    toc: contents(doc),
    description: htmlToText(doc.introHtml) || count,
  });
}

function section(step: ExportStep, imageSrc: ImageSrc): string {
  const classes = `step${step.depth > 0 ? ' sub' : ''}${step.content ? ' content' : ''}`;
  // Links inside descriptions name a step by its id, not by its number.
  const byId = step.number && `<span id="step-${escapeHtml(step.id)}"></span>`;
  const [above, ...body] = stepParts(
    step,
    {
      callout: (callout) => calloutHtml(callout, 'callout'),
      heading: () => heading(step),
      text: () => step.html,
      picture: () => figureHtml(step, imageSrc, ' loading="lazy"'),
      choices: () => branchesHtml(step, (target) => `#${stepAnchor(target)}`),
    },
    true,
  );
  return (
    `<section class="${classes}" id="${escapeHtml(stepAnchor(step))}">${byId}${above.join('')}` +
    `<div class="step-body">${body.flat().join('')}</div></section>`
  );
}

/** Number and title, as heading and contents show them; empty for an untitled content block. */
function label(step: ExportStep, numberAttributes = ''): string {
  const title = escapeHtml(stepTitle(step));
  const number = step.number && `<span${numberAttributes}>${escapeHtml(step.number)}</span> `;
  return title && `${number}<span>${title}</span>`;
}

function heading(step: ExportStep): string {
  const level = step.depth > 0 && !step.content ? 'h3' : 'h2';
  const text = label(step, ' class="badge"');
  return text && `<${level} class="step-title">${text}</${level}>`;
}

function contents({ steps }: ExportDocument): string {
  const entries = steps
    .filter(({ title, number }) => title || number)
    .map(
      (step) =>
        `<li${step.depth > 0 ? ' class="sub"' : ''}><a href="#${escapeHtml(stepAnchor(step))}">${label(step)}</a></li>`,
    );
  return `<p class="toc-title">On this page</p><ol>${entries.join('')}</ol>`;
}

function pagerLink(ctx: SiteContext, guide: SiteGuide | null, className: string, direction: string): string {
  if (!guide) return '<span></span>';
  return link(
    ctx,
    guide.url,
    `<small>${direction}</small>${escapeHtml(guide.title)}`,
    ` class="${className}"`,
  );
}
