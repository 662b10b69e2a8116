import { escapeHtml, type RichBlock, type RichRun } from '../export/richtext';

/** Innermost first. */
const MARK_TAGS = [
  ['code', 'code'],
  ['bold', 'strong'],
  ['italic', 'em'],
  ['underline', 'u'],
  ['strike', 's'],
] as const;

export function runHtml(run: RichRun, xhtml: boolean): string {
  let html = escapeHtml(run.text).replaceAll('\n', xhtml ? '<br />' : '<br>');
  for (const [mark, tag] of MARK_TAGS) if (run[mark]) html = `<${tag}>${html}</${tag}>`;
  const { href = '' } = run;
  return /^(?:https?|mailto):/i.test(href) ? `<a href="${escapeHtml(href)}">${html}</a>` : html;
}

export function blocksToHtml(blocks: RichBlock[], xhtml = false): string {
  let html = '';
  const lists: string[] = [];
  const closeLists = (depth: number) => {
    while (lists.length > depth) html += `</li></${lists.pop()}>`;
  };
  for (const { kind, level, ordered, runs } of blocks) {
    const text = runs.map((run) => runHtml(run, xhtml)).join('');
    if (kind === 'item') {
      closeLists(level + 1);
      if (lists.length === level + 1) html += '</li>';
      // A skipped level gets an item too: every list is closed with one, and XML needs the pair.
      while (lists.length <= level) {
        const tag = ordered ? 'ol' : 'ul';
        html += lists.push(tag) <= level ? `<${tag}><li>` : `<${tag}>`;
      }
      html += `<li>${text}`;
      continue;
    }
    closeLists(0);
    const heading = `h${Math.min(level + 2, 6)}`;
    if (kind === 'heading') html += `<${heading}>${text}</${heading}>`;
    else if (kind === 'quote') html += `<blockquote><p>${text}</p></blockquote>`;
    else if (kind === 'code') html += `<pre>${escapeHtml(runs.map((run) => run.text).join(''))}</pre>`;
    else html += `<p>${text}</p>`;
  }
  closeLists(0);
  return html;
}

export const headingHtml = (level: number, text: string) => `<h${level}>${escapeHtml(text)}</h${level}>`;
