import type {
  AppendBlockChildrenParameters,
  CreateFileUploadParameters,
  CreatePageParameters,
  SearchParameters,
  UpdatePageParameters,
} from '@notionhq/client/build/src/api-endpoints';
import { cutText } from '@shared/json';
import type { PublishImage } from '@shared/publish';
import { notionId } from '@shared/publish/addresses';
import { NOTION_TEXT_LIMIT, type NotionBlock, notionGroups, toNotion } from '@shared/publish/notion';
import { call, multipart, PublishError } from '../http';
import { complete, idOf, type PublishClient, type PublishContext } from './client';

interface Page {
  id?: string;
  url?: string;
  properties?: Record<string, { type: string; title?: { plain_text: string }[] }>;
}

interface Child {
  id: string;
  type: string;
  has_children?: boolean;
}

interface List<T> {
  results?: T[];
  has_more?: boolean;
  next_cursor?: string;
}

const MAX_PASSES = 100;

function pageTitle({ properties = {} }: Page): string {
  const title = Object.values(properties).find(({ type }) => type === 'title')?.title ?? [];
  return title.map(({ plain_text }) => plain_text).join('') || 'Untitled';
}

export function notion(ctx: PublishContext): PublishClient {
  const base = ctx.notionApi.replace(/\/+$/, '');
  const headers = { authorization: `Bearer ${ctx.secret}`, 'notion-version': '2022-06-28' };
  const send = <Answer>(method: string, path: string, body?: object) =>
    call<Answer>(ctx, 'notion', base + path, {
      method,
      headers: { ...headers, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
      commits: body !== undefined && /^\/(pages|blocks)/.test(path),
    });

  async function upload(image: PublishImage): Promise<string> {
    const file = { filename: image.name, content_type: image.mime } satisfies CreateFileUploadParameters;
    const id = idOf('notion', await send('POST', '/file_uploads', file));
    const body = multipart({ file: [image] });
    await call(ctx, 'notion', `${base}/file_uploads/${id}/send`, { method: 'POST', headers, body });
    return id;
  }

  async function* childrenOf(id: string): AsyncGenerator<Child> {
    let cursor = '';
    for (let pass = 0; pass < MAX_PASSES; pass += 1) {
      const list = await send<List<Child>>('GET', `/blocks/${id}/children?page_size=100${cursor}`);
      yield* list.results ?? [];
      if (!list.has_more || !list.next_cursor) return;
      cursor = `&start_cursor=${encodeURIComponent(list.next_cursor)}`;
    }
  }

  /** Sub-pages and databases are people's own work, also inside a toggle or a column. */
  async function holdsPages({ id, type, has_children }: Child): Promise<boolean> {
    if (type === 'child_page' || type === 'child_database') return true;
    if (has_children) for await (const child of childrenOf(id)) if (await holdsPages(child)) return true;
    return false;
  }

  async function append(id: string, groups: NotionBlock[][]): Promise<void> {
    for (const children of groups) {
      const body = { children } satisfies Omit<AppendBlockChildrenParameters, 'block_id'>;
      await send('PATCH', `/blocks/${id}/children`, body);
    }
  }

  return {
    async test() {
      const { name, bot } = await send<{ name?: string; bot?: { workspace_name?: string } }>(
        'GET',
        '/users/me',
      );
      return (name || 'Integration') + (bot?.workspace_name ? ` in ${bot.workspace_name}` : '');
    },

    async destinations(query) {
      const search: SearchParameters = {
        query,
        filter: { property: 'object', value: 'page' },
        page_size: 25,
      };
      const { results = [] } = await send<List<Page>>('POST', '/search', search);
      return results.map((page) => ({ id: String(page.id), title: pageTitle(page) }));
    },

    async publish(job, previous) {
      const uploads = new Map<string, string>();
      for (const image of job.images) uploads.set(image.name, await upload(image));
      const groups = notionGroups(toNotion(job.doc, (name) => uploads.get(name), job));
      const content = cutText(job.title, NOTION_TEXT_LIMIT);
      const properties = {
        title: { title: [{ type: 'text', text: { content } }] },
      } satisfies UpdatePageParameters['properties'];

      if (previous) {
        const id = encodeURIComponent(previous.id);
        await send('PATCH', `/pages/${id}`, { properties });
        const page = { id: previous.id, url: previous.url, updated: true };
        return complete(ctx, 'notion', page, async () => {
          for await (const child of childrenOf(id))
            if (!(await holdsPages(child))) await send('DELETE', `/blocks/${child.id}`);
          await append(id, groups);
          page.url = (await send<Page>('GET', `/pages/${id}`)).url ?? '';
        });
      }

      const parent = notionId(job.parentId ?? '') ?? notionId(ctx.settings.notion.parentId);
      if (!parent)
        throw new PublishError('Choose the Notion page to publish under (Settings → Integrations).');
      const [children = [], ...rest] = groups;
      const body: CreatePageParameters = { parent: { page_id: parent }, properties, children };
      const page = await send<Page>('POST', '/pages', body);
      const id = idOf('notion', page);
      const made = { id, url: page.url ?? '', updated: false };
      return complete(ctx, 'notion', made, () => append(id, rest));
    },
  };
}
