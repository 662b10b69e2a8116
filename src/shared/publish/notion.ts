import type { BlockObjectRequest } from '@notionhq/client';
import type { ExportDocument } from '../export/document';
import { htmlToBlocks, type RichBlock, type RichRun } from '../export/richtext';
import { cutText } from '../json';
import type { BlockType } from '../records';
import { type ContentOptions, documentPieces } from './pieces';

export type NotionBlock = BlockObjectRequest;
type RichText = Extract<NotionBlock, { paragraph: unknown }>['paragraph']['rich_text'];

export const NOTION_TEXT_LIMIT = 2000;
const LIST_LIMIT = 100;
/** Notion takes 500 KB a request; the rest is room for what surrounds the lists. */
const REQUEST_BYTES = 450_000;

const NOTION_ICON = { info: 'ℹ️', warning: '⚠️', success: '✅', error: '❗', dark: '📌' } as const;

const NOTION_COLOR = {
  info: 'blue_background',
  warning: 'yellow_background',
  success: 'green_background',
  error: 'red_background',
  dark: 'gray_background',
} as const;

/** Splits a list into lists that Notion accepts: rich-text items for a block, blocks for a request. */
export function notionGroups<T>(items: T[]): T[][] {
  const encoder = new TextEncoder();
  const groups: T[][] = [];
  let bytes = 0;
  for (const item of items) {
    const size = encoder.encode(JSON.stringify(item)).length;
    const last = groups.at(-1);
    if (last && last.length < LIST_LIMIT && bytes + size <= REQUEST_BYTES) {
      last.push(item);
      bytes += size;
    } else {
      groups.push([item]);
      bytes = size;
    }
  }
  return groups;
}

export function richText(runs: RichRun[]): RichText {
  return runs.flatMap(({ text, href = '', strike, ...marks }) => {
    const annotations = { ...marks, ...(strike && { strikethrough: true }) };
    // One link that Notion refuses would fail the whole page.
    const linked = /^https?:/i.test(href) && href.length <= NOTION_TEXT_LIMIT && URL.canParse(href);
    const items: RichText = [];
    for (let rest = text; rest; ) {
      const content = cutText(rest, NOTION_TEXT_LIMIT);
      rest = rest.slice(content.length);
      items.push({
        type: 'text',
        text: { content, ...(linked && { link: { url: href } }) },
        ...(Object.keys(annotations).length > 0 && { annotations }),
      });
    }
    return items;
  });
}

function textBlock({ kind, ordered }: RichBlock, rich_text: RichText): NotionBlock {
  switch (kind) {
    case 'item':
      return ordered
        ? { type: 'numbered_list_item', numbered_list_item: { rich_text } }
        : { type: 'bulleted_list_item', bulleted_list_item: { rich_text } };
    case 'heading':
      return { type: 'heading_3', heading_3: { rich_text } };
    case 'quote':
      return { type: 'quote', quote: { rich_text } };
    case 'code':
      return { type: 'code', code: { rich_text, language: 'plain text' } };
    default:
      return { type: 'paragraph', paragraph: { rich_text } };
  }
}

export function notionText(blocks: RichBlock[]): NotionBlock[] {
  return blocks.flatMap((block) =>
    notionGroups(richText(block.runs)).map((items) => textBlock(block, items)),
  );
}

function callout(type: BlockType, title: string, html: string): NotionBlock[] {
  const lines = htmlToBlocks(html).map(({ runs }) => runs);
  if (title) lines.unshift([{ text: title, bold: true }]);
  const groups = notionGroups(richText(lines.flatMap((runs, at) => (at ? [{ text: '\n' }, ...runs] : runs))));
  return (groups.length > 0 ? groups : [[]]).map((rich_text) => ({
    type: 'callout',
    callout: { rich_text, icon: { type: 'emoji', emoji: NOTION_ICON[type] }, color: NOTION_COLOR[type] },
  }));
}

export function toNotion(
  doc: ExportDocument,
  upload: (name: string) => string | undefined,
  options: ContentOptions,
): NotionBlock[] {
  return documentPieces<NotionBlock[]>(doc, options, {
    text: (html) => notionText(htmlToBlocks(html)),
    heading: (level, text) =>
      notionGroups(richText([{ text }])).map((rich_text) =>
        level === 2
          ? { type: 'heading_2', heading_2: { rich_text } }
          : { type: 'heading_3', heading_3: { rich_text } },
      ),
    callout,
    picture(name) {
      const id = upload(name);
      return id ? [{ type: 'image', image: { type: 'file_upload', file_upload: { id }, caption: [] } }] : [];
    },
  }).flat();
}
