import { cutText } from '../../json';
import { scriptJson } from '../demo/renderDemo';
import type { ExportDocument } from '../document';
import { htmlToText } from '../richtext';
import type { SiteGuide } from './plan';
import { stepAnchor } from './stepAnchor';

/** A script, because a page opened from disk cannot fetch data. */
export const SEARCH_INDEX = 'assets/search-index.js';

/** The names are short because every page loads the whole index. */
export interface SiteSearchEntry {
  /** Title. */
  t: string;
  /** The page's path from the site's root. */
  u: string;
  /** Category path. */
  c: string;
  s: [title: string, anchor: string][];
  /** The beginning of the guide's text. */
  x: string;
}

const TEXT_LENGTH = 3000;

export function searchEntry(guide: SiteGuide, doc: ExportDocument): SiteSearchEntry {
  const text = [doc.introHtml, ...doc.steps.map(({ html }) => html)].map(htmlToText).join(' ');
  return {
    t: guide.title,
    u: guide.url,
    c: guide.folderPath.join(' › '),
    s: doc.steps.filter(({ title }) => title).map((step) => [step.title, stepAnchor(step)]),
    x: cutText(text.replace(/\s+/g, ' ').trim(), TEXT_LENGTH),
  };
}

export function searchIndexScript(entries: readonly SiteSearchEntry[]): string {
  return `window.VL_INDEX=${scriptJson(entries)};`;
}
