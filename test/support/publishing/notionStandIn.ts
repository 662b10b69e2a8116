import { randomUUID } from 'node:crypto';
import { type Handler, Reply, StandInServer } from '../standInServer';

export const NOTION_SECRET = 'ntn_stand_in_secret';
export const NOTION_PARENT = '0123abcd-0123-abcd-0123-0123456789ab';

// biome-ignore lint/suspicious/noExplicitAny: blocks are checked as they come
type Block = Record<string, any>;

function must(condition: unknown, message: string): void {
  if (!condition) throw new Reply(400, { object: 'error', code: 'validation_error', message });
}

/** Notion's interface of 2022-06-28, with its documented limits. */
export class NotionStandIn extends StandInServer {
  /** The children of each page and block. */
  readonly children = new Map<string, Block[]>([[NOTION_PARENT, []]]);
  readonly #sent = new Set<string>();

  constructor() {
    super();
    this.#on('GET /users/me', () => ({ name: 'Dovra', bot: { workspace_name: 'Acme' } }));
    this.#on('POST /search', () => ({
      results: [
        { id: NOTION_PARENT, properties: { Name: { type: 'title', title: [{ plain_text: 'Wiki' }] } } },
      ],
    }));
    this.#on('POST /file_uploads', () => ({ id: randomUUID() }));
    this.#on('POST /file_uploads/:id/send', async ({ params, form }) => {
      must((await form()).get('file') instanceof Blob, 'file is missing');
      this.#sent.add(params.id!);
    });
    this.#on('POST /pages', ({ json }) => {
      this.#list(json.parent.page_id);
      const id = randomUUID();
      this.children.set(id, this.#checked(json.children));
      return { id, url: `https://notion.test/${id}` };
    });
    this.#on(
      /^(?:GET|PATCH) \/v1\/pages\/(?<id>.+)$/,
      ({ params }) => this.#list(params.id) && { url: `https://notion.test/${params.id}` },
    );
    this.#on(
      'PATCH /blocks/:id/children',
      ({ params, json }) => void this.#list(params.id).push(...this.#checked(json.children)),
    );
    this.#on('GET /blocks/:id/children', ({ params, query }) => {
      const all = this.#list(params.id);
      const cursor = query.get('start_cursor');
      const start = cursor ? all.findIndex(({ id }) => id === cursor) : 0;
      must(start >= 0, 'start_cursor is invalid');
      const next = all[start + 100];
      return {
        results: all.slice(start, start + 100),
        has_more: Boolean(next),
        next_cursor: next?.id ?? null,
      };
    });
    this.#on('DELETE /blocks/:id', ({ params }) => {
      for (const [parent, blocks] of this.children)
        this.children.set(
          parent,
          blocks.filter(({ id }) => id !== params.id),
        );
    });
  }

  #on(pattern: string | RegExp, handler: Handler): void {
    this.route(typeof pattern === 'string' ? pattern.replace(' ', ' /v1') : pattern, (request) => {
      const { authorization, 'notion-version': version } = request.headers;
      if (authorization !== `Bearer ${NOTION_SECRET}`)
        return new Reply(401, { message: 'API token is invalid.' });
      must(version === '2022-06-28', 'Notion-Version is missing');
      if (request.json && request.body.length > 500_000)
        return new Reply(413, { message: 'Request body too large.' });
      return handler(request);
    });
  }

  #list(id = ''): Block[] {
    const blocks = this.children.get(id);
    if (!blocks) throw new Reply(404, { message: `Could not find ${id}` });
    return blocks;
  }

  #checked(blocks: Block[]): Block[] {
    must(blocks.length <= 100, 'children.length should be ≤ 100');
    for (const block of blocks) {
      const { rich_text = [], file_upload } = block[block.type];
      must(rich_text.length <= 100, 'rich_text.length should be ≤ 100');
      must(!file_upload || this.#sent.has(file_upload.id), 'The file upload is not complete');
      for (const { text } of rich_text)
        must(text.content.length <= 2000 && !/\p{Surrogate}/u.test(text.content), 'text.content is invalid');
    }
    return blocks.map((block) => ({ ...block, id: randomUUID() }));
  }
}
