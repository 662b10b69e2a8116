import { spawnSync } from 'node:child_process';
import { type Handler, Reply, StandInServer } from '../standInServer';

export const CONFLUENCE_LOGIN = { email: 'ann@example.com', token: 'confluence-stand-in-token' };

interface Page {
  title: string;
  parentId?: string;
  storage: string;
  version: number;
  attachments: Set<string>;
}

const SPACE = { id: '98', key: 'OPS', name: 'Operations' };

function parsed({ value, representation }: { value: string; representation: string }): string {
  const input = `<page xmlns:ac="urn:ac" xmlns:ri="urn:ri">${value}</page>`;
  const { status, stderr } = spawnSync('xmllint', ['--noout', '-'], { input, encoding: 'utf8' });
  if (status !== 0 || representation !== 'storage')
    throw new Reply(400, { message: `Error parsing xhtml: ${stderr}` });
  return value;
}

/** Confluence Cloud with one space, in both versions of its interface. */
export class ConfluenceStandIn extends StandInServer {
  readonly pages = new Map<string, Page>();

  /** `retired`: answers 410 to what Atlassian took out of version 1. */
  constructor(retired = false) {
    super();
    const v1 = (line: string, handler: Handler) => this.#on(line.replace(' ', ' /wiki/rest/api'), handler);
    const old = (line: string, handler: Handler) => v1(line, retired ? () => new Reply(410) : handler);
    const v2 = (line: string, handler: Handler) => this.#on(line.replace(' ', ' /wiki/api/v2'), handler);

    old('GET /space', () => ({ results: [SPACE] }));
    old('GET /content/:id', ({ params }) => this.#answer(params.id));
    old('PUT /content/:id', ({ params, json }) => this.#update(params.id, json, json.body.storage));
    old('POST /content', ({ json }) =>
      this.#create(json.space.key === SPACE.key, json.title, json.ancestors?.[0].id, json.body.storage),
    );
    v2('GET /spaces', ({ query }) => ({
      results: (query.get('keys') ?? SPACE.key) === SPACE.key ? [SPACE] : [],
    }));
    v2('GET /pages/:id', ({ params }) => this.#answer(params.id));
    v2('PUT /pages/:id', ({ params, json }) =>
      json.id === params.id && json.status === 'current'
        ? this.#update(params.id, json, json.body)
        : new Reply(400),
    );
    v2('POST /pages', ({ json }) =>
      this.#create(json.spaceId === SPACE.id, json.title, json.parentId, json.body),
    );
    v1('GET /user/current', () => ({ displayName: 'Ann' }));
    v1('GET /content/search', () => ({ results: [...this.pages].map(([id, { title }]) => ({ id, title })) }));
    v1('PUT /content/:id/child/attachment', async ({ params, headers, form }) => {
      if (headers['x-atlassian-token'] !== 'no-check') throw new Reply(403, 'XSRF check failed');
      this.#page(params.id).attachments.add(((await form()).get('file') as File).name);
    });
  }

  #on(line: string, handler: Handler): void {
    const login = `Basic ${btoa(`${CONFLUENCE_LOGIN.email}:${CONFLUENCE_LOGIN.token}`)}`;
    this.route(line, (request) =>
      request.headers.authorization === login ? handler(request) : new Reply(401),
    );
  }

  #page(id = ''): Page {
    const page = this.pages.get(id);
    if (!page) throw new Reply(404);
    return page;
  }

  #answer(id = '') {
    return { id, version: { number: this.#page(id).version }, _links: { webui: `/spaces/OPS/pages/${id}` } };
  }

  #create(inSpace: boolean, title: string, parentId: string | undefined, body: Parameters<typeof parsed>[0]) {
    if (!inSpace) throw new Reply(404);
    const id = String(1000 + this.pages.size);
    this.pages.set(id, { title, parentId, storage: parsed(body), version: 1, attachments: new Set() });
    return this.#answer(id);
  }

  #update(
    id: string | undefined,
    sent: { title: string; version: { number: number } },
    body: Parameters<typeof parsed>[0],
  ) {
    const page = this.#page(id);
    if (sent.version.number !== page.version + 1)
      throw new Reply(409, { message: 'Version must be incremented' });
    Object.assign(page, { title: sent.title, version: sent.version.number, storage: parsed(body) });
    return this.#answer(id);
  }
}
