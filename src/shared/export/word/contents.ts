import { InternalHyperlink, PageReference, Paragraph, Tab, TextRun } from 'docx';
import { contentsEntries } from '../print/contents';
import type { TemplateSection } from '../template';
import type { WordContext } from './context';
import { embedded, lineRuns } from './runs';
import { tw } from './units';

/** Twips for the number of an entry. */
const NUMBER_ROOM = 400;

export function contents(context: WordContext, visible: readonly TemplateSection[]): Paragraph[] {
  const { doc, template, values, bookmarks, usable } = context;
  const all = contentsEntries(visible, doc, template, values);
  // A steps section without a title has no heading to lead to, and its steps move up a level.
  const entries = all.filter(({ title }) => title);
  const lift = all.length - entries.length;
  return entries.map(({ target, number, title, depth, section }) => {
    const anchor = bookmarks.get(target) ?? target.replace('sec-', 'sec_');
    const shown = template.body.badge === 'none' ? '' : number;
    const left = section ? 0 : Math.min(depth - lift, 4) * 283;
    // Further lines of a title hang under its first word.
    const hanging = shown && Math.max(NUMBER_ROOM, (shown.length + 2) * 110);
    return new Paragraph({
      indent: hanging ? { left: left + hanging, hanging } : { left },
      tabStops: [{ type: 'right', position: tw(usable.width) - 10, leader: 'dot' }],
      spacing: { after: 40 },
      children: [
        new InternalHyperlink({
          anchor,
          children: [
            ...(shown ? [new TextRun({ children: [shown, new Tab()] })] : []),
            ...lineRuns(embedded(title), { bold: section }),
          ],
        }),
        new TextRun({ children: [new Tab()] }),
        new PageReference(anchor, { hyperlink: true }),
      ],
    });
  });
}
