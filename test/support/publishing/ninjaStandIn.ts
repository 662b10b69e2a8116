import { createHash, randomUUID } from 'node:crypto';
import type { NinjaDocument } from '../../../src/main/publish/ninjaone/documents';
import { type Handler, Reply, StandInServer } from '../standInServer';

export const NINJA_KEYS = { clientId: 'stand-in-client', clientSecret: 'ninja-stand-in-secret' };

const KB = '/v2/knowledgebase';

/** NinjaOne's sign-in and knowledge base. Codes and refresh tokens work once. */
export class NinjaStandIn extends StandInServer {
  organizations = [{ id: 7, name: 'Acme' }];
  readonly documents = new Map<number, NinjaDocument>();
  readonly accessTokens = new Set<string>();
  /** Whether uploaded pictures become inline attachments. */
  inline = true;
  uploadStatus = 'SUCCESS';
  /** Folder paths; the id of each is its place in the list, and 0 is the top level. */
  readonly #folders = [''];
  #lastId = 100;
  readonly #refreshTokens = new Set<string>();
  readonly #challenges = new Map<string, string>();

  constructor() {
    super();
    this.route('GET /ws/oauth/authorize', ({ query }) => {
      const code = randomUUID();
      this.#challenges.set(code, query.get('code_challenge')!);
      return new Reply(302, '', {
        location: `${query.get('redirect_uri')}?code=${code}&state=${query.get('state')}`,
      });
    });
    this.route('POST /ws/oauth/token', ({ body }) =>
      this.#token(Object.fromEntries(new URLSearchParams(String(body)))),
    );
    this.#on('GET /v2/organizations', ({ query }) =>
      this.organizations
        .filter(({ id }) => id > Number(query.get('after')))
        .slice(0, Number(query.get('pageSize'))),
    );
    this.#on(
      'GET /v2/organization/:id',
      ({ params }) => this.organizations.find(({ id }) => id === Number(params.id)) ?? new Reply(404),
    );
    this.#on(`GET ${KB}/global/articles`, ({ query }) =>
      [...this.documents.values()].filter(({ name }) => name === query.get('articleName')),
    );
    this.#on(`GET ${KB}/folder`, ({ query }) =>
      this.#listing(query.get('folderPath') ?? '', Number(query.get('organizationId'))),
    );
    this.#on(`GET ${KB}/article/:id`, ({ params }) => this.#document(params.id));
    this.#on(`GET ${KB}/article/:id/signed-urls`, () => ({
      picture: 'https://files.test/p.png?signature=private',
    }));
    this.#on('POST /v2/attachments/temp/upload', async ({ form }) =>
      (await form()).getAll('files').map((file) => ({ name: (file as File).name, contentId: randomUUID() })),
    );
    this.#on(`POST ${KB}/articles`, ({ json: [sent] }) => [
      this.add(
        { name: sent.name, organizationId: sent.organizationId, ...this.#article(sent.content) },
        sent.destinationFolderId ?? sent.destinationFolderPath,
      ),
    ]);
    this.#on(`PATCH ${KB}/articles`, ({ json: [{ id, name, content }] }) => [
      Object.assign(this.#document(id), { name }, this.#article(content)),
    ]);
    this.#on(`POST ${KB}/articles/upload`, async (request) => {
      const form = await request.form();
      const file = {
        name: (form.get('files') as File).name,
        organizationId: Number(form.get('organizationId')) || undefined,
        isNinjaArticle: false,
        attachments: [{ uploadStatus: this.uploadStatus }],
      };
      return [this.add(file, Number(form.get('folderId')) || String(form.get('folderPath') ?? ''))];
    });
    this.#on(
      `POST ${KB}/articles/archive`,
      ({ json: [id] }) => void Object.assign(this.#document(id), { isArchived: true }),
    );
    this.#on(`POST ${KB}/articles/delete`, ({ json: [id] }) => void this.documents.delete(id));
  }

  /** `folder` is an id or a path, which is made when it is missing. */
  add(fields: Omit<NinjaDocument, 'id'>, folder: number | string = ''): NinjaDocument {
    if (typeof folder === 'string' && !this.#folders.includes(folder)) this.#folders.push(folder);
    const parentFolderId = (typeof folder === 'string' ? this.#folders.indexOf(folder) : folder) || null;
    const document = { ...fields, id: ++this.#lastId, parentFolderId };
    this.documents.set(document.id, document);
    return document;
  }

  /** Every document that is not archived, as its folder path and name. */
  live(): string[] {
    return [...this.documents.values()]
      .filter(({ isArchived }) => !isArchived)
      .map(({ parentFolderId, name }) => `${this.#folders[parentFolderId ?? 0]}/${name}`);
  }

  #on(line: string, handler: Handler): void {
    this.route(line, (request) =>
      this.accessTokens.has(request.headers.authorization?.replace('Bearer ', '') ?? '')
        ? handler(request)
        : new Reply(401),
    );
  }

  #token({
    grant_type,
    client_id,
    client_secret,
    code = '',
    code_verifier = '',
    refresh_token = '',
  }: Record<string, string>) {
    if (client_id !== NINJA_KEYS.clientId || client_secret !== NINJA_KEYS.clientSecret)
      return new Reply(401, { error: 'invalid_client' });
    const access_token = randomUUID();
    this.accessTokens.add(access_token);
    if (grant_type === 'client_credentials') return { access_token, expires_in: 3600 };
    const proved =
      this.#challenges.get(code) === createHash('sha256').update(code_verifier).digest('base64url');
    if (!(proved ? this.#challenges.delete(code) : this.#refreshTokens.delete(refresh_token)))
      return new Reply(400, { error: 'invalid_grant' });
    const next = randomUUID();
    this.#refreshTokens.add(next);
    return { access_token, refresh_token: next };
  }

  #document(id: unknown): NinjaDocument {
    const document = this.documents.get(Number(id));
    if (!document) throw new Reply(404);
    return document;
  }

  #article(content: { html: string }) {
    const attachments = [...content.html.matchAll(/cid:([\w-]+)/g)].map(([, contentId]) => ({
      uploadStatus: 'SUCCESS',
      metadata: { contentId, inline: this.inline },
    }));
    return { isNinjaArticle: true, content, attachments };
  }

  #listing(path: string, organizationId: number) {
    const id = this.#folders.indexOf(path);
    if (id < 0) return new Reply(404);
    const folders = this.#folders.flatMap((each, at) => {
      const parts = each.split('|');
      const name = parts.pop();
      return name && parts.join('|') === path ? [{ id: at, name, isFolder: true }] : [];
    });
    const documents = [...this.documents.values()]
      .filter((each) => (each.parentFolderId ?? 0) === id && (each.organizationId ?? 0) === organizationId)
      .map((each) => ({
        ...each,
        fileExtension: each.isNinjaArticle ? 'ninja' : each.name?.split('.').pop(),
      }));
    return { id: id || undefined, content: [...documents, ...folders] };
  }
}
