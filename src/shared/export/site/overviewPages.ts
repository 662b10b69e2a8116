import { plural } from '../../plural';
import { SITE_HOME } from '../../site/manifest';
import { escapeHtml } from '../richtext';
import { layout } from './layout';
import { crumbs, link, type SiteContext } from './navigation';
import { countGuides, type SiteCategory, type SiteGuide } from './plan';

/** Numbered steps by guide id. */
type StepCounts = ReadonlyMap<string, number>;

const CARD_ENTRIES = 5;
/** A site of no more guides has no "Recently updated". */
const SMALL_SITE = 6;
const RECENT_GUIDES = 8;

function guideCard(ctx: SiteContext, { url, title, updated }: SiteGuide, steps: number | undefined): string {
  const meta = `${steps === undefined ? '' : `${plural(steps, 'step')} · `}Updated ${escapeHtml(updated)}`;
  const text = `<span class="g-title">${escapeHtml(title)}</span><span class="g-meta">${meta}</span>`;
  return `<li>${link(ctx, url, text)}</li>`;
}

function guideList(ctx: SiteContext, guides: SiteGuide[], stepCounts: StepCounts): string {
  const cards = guides.map((guide) => guideCard(ctx, guide, stepCounts.get(guide.id)));
  return `<ul class="guide-list">${cards.join('')}</ul>`;
}

function categoryCards(ctx: SiteContext, categories: SiteCategory[], withEntries: boolean): string {
  const cards = categories.map((category) => {
    const head =
      `<span class="cat-title">${escapeHtml(category.title)}</span>` +
      `<span class="cat-count">${plural(countGuides(category), 'guide')}</span>`;
    const entries = withEntries ? cardEntries(ctx, category) : '';
    return `<li class="cat">${link(ctx, category.url, head, ' class="cat-head"')}${entries}</li>`;
  });
  return `<ul class="cats">${cards.join('')}</ul>`;
}

function cardEntries(ctx: SiteContext, { children, guides }: SiteCategory): string {
  const entries = [
    ...children.map(
      ({ url, title }) => `<li class="sub-topic">${link(ctx, url, `${escapeHtml(title)} ›`)}</li>`,
    ),
    ...guides.map(({ url, title }) => `<li>${link(ctx, url, escapeHtml(title))}</li>`),
  ];
  return `<ul>${entries.slice(0, CARD_ENTRIES).join('')}</ul>`;
}

export function renderHome(ctx: SiteContext, stepCounts: StepCounts): string {
  const { name, tagline } = ctx.options;
  const { categories, rootGuides, guides } = ctx.plan;
  const hasTopics = categories.length > 0;
  const section = (title: string, list: string) => `\n<h2 class="section-title">${title}</h2>${list}`;
  let body =
    `<section class="hero"><h1>${escapeHtml(name)}</h1>${tagline && `<p>${escapeHtml(tagline)}</p>`}` +
    '<input class="big-search" type="search" placeholder="What do you need help with?" aria-label="Search guides">' +
    '</section>';
  if (hasTopics) body += section('Topics', categoryCards(ctx, categories, true));
  if (rootGuides.length > 0)
    body += section(hasTopics ? 'More guides' : 'Guides', guideList(ctx, rootGuides, stepCounts));
  if (hasTopics && guides.length > SMALL_SITE)
    body += section('Recently updated', guideList(ctx, guides.slice(0, RECENT_GUIDES), stepCounts));
  return layout(ctx, { title: name, current: SITE_HOME, body, description: tagline });
}

export function renderCategory(ctx: SiteContext, category: SiteCategory, stepCounts: StepCounts): string {
  const { title, url, path, children, guides } = category;
  const body =
    `${crumbs(ctx, path.slice(0, -1))}<h1>${escapeHtml(title)}</h1>` +
    (children.length > 0 ? categoryCards(ctx, children, false) : '') +
    guideList(ctx, guides, stepCounts);
  return layout(ctx, { title, current: url, body });
}
