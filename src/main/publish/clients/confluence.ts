import type { PublishJob } from '@shared/publish';
import { siteUrl } from '@shared/publish/addresses';
import { toConfluence } from '@shared/publish/confluence';
import { call, hasStatus, multipart, notFound, PublishError } from '../http';
import { basicAuth, complete, idOf, jsonRequest, type PublishClient, type PublishContext } from './client';
import { requireSameSite, withSite } from './siteOfRecord';

interface Page {
  id?: string;
  title?: string;
  status?: string;
  version?: { number?: number };
  _links?: { base?: string; webui?: string };
}

interface Spaces {
  results?: { id: string; key: string; name: string }[];
}

const V1 = '/wiki/rest/api';
const V2 = '/wiki/api/v2';

/** Some sites answer 410 to the parts of version 1 that Atlassian has retired. */
const orV2 = <T>(v1: Promise<T>, v2: () => Promise<T>) =>
  v1.catch((error) => (hasStatus(error, 410) ? v2() : Promise.reject(error)));

const cqlText = (text: string) => text.replaceAll('"', '').replaceAll('\\', '\\\\');

export function confluence(ctx: PublishContext): PublishClient {
  const settings = ctx.settings.confluence;
  const spaceKey = settings.spaceKey.trim();
  const authorization = basicAuth(settings.email, ctx.secret);

  function site(): string {
    const address = siteUrl(settings.site);
    if (!address)
      throw new PublishError('Enter your Confluence site address, e.g. https://your-team.atlassian.net');
    return address.replace(/(?<!\/)\/wiki$/, '');
  }
  const send = async <Answer>(method: string, path: string, body?: object) =>
    call<Answer>(ctx, 'confluence', site() + path, jsonRequest(authorization, method, body));

  async function update(id: string, title: string, storage: object): Promise<Page> {
    const path = encodeURIComponent(id);
    const current = await orV2(send<Page>('GET', `${V1}/content/${path}?expand=version`), () =>
      send('GET', `${V2}/pages/${path}`),
    );
    if (current.status === 'trashed') throw notFound('confluence');
    const version = { number: (current.version?.number ?? 1) + 1 };
    return orV2(
      send<Page>('PUT', `${V1}/content/${path}`, { type: 'page', title, version, body: { storage } }),
      () => send('PUT', `${V2}/pages/${path}`, { id, status: 'current', title, body: storage, version }),
    );
  }

  function create({ title, parentId: chosen }: PublishJob, storage: object): Promise<Page> {
    const parent = (chosen ?? settings.parentId).trim();
    const atTop = parent.startsWith('space:');
    const key = atTop ? parent.slice('space:'.length) : spaceKey;
    if (!key)
      throw new PublishError('Enter the Confluence space key to publish into (Settings → Integrations).');
    const parentId = (!atTop && parent) || undefined;
    const page = { type: 'page', title, space: { key }, ancestors: parentId && [{ id: parentId }] };
    return orV2(send<Page>('POST', `${V1}/content`, { ...page, body: { storage } }), async () => {
      const { results } = await send<Spaces>('GET', `${V2}/spaces?keys=${encodeURIComponent(key)}`);
      const spaceId = results?.[0]?.id;
      if (!spaceId) throw notFound('confluence');
      return send('POST', `${V2}/pages`, { spaceId, status: 'current', title, parentId, body: storage });
    });
  }

  return {
    async test() {
      const user = await send<{ displayName?: string; email?: string }>('GET', `${V1}/user/current`);
      return user.displayName || user.email || 'Connected';
    },

    async destinations(query) {
      if (!spaceKey) {
        const { results = [] } = await orV2(send<Spaces>('GET', `${V1}/space?limit=50`), () =>
          send('GET', `${V2}/spaces?limit=50`),
        );
        return results.map(({ key, name }) => ({ id: `space:${key}`, title: name, detail: key }));
      }
      const titled = query.trim() && ` and title~"${cqlText(query.trim())}*"`;
      const cql = encodeURIComponent(`space="${cqlText(spaceKey)}" and type=page${titled}`);
      const { results = [] } = await send<{ results?: Page[] }>(
        'GET',
        `${V1}/content/search?limit=25&cql=${cql}`,
      );
      return results.map(({ id, title = '' }) => ({ id: String(id), title, detail: spaceKey }));
    },

    async publish(job, previous) {
      if (previous)
        await requireSameSite('confluence', previous, site(), async () => ({ link: previous.url }));
      const storage = { value: toConfluence(job.doc, job), representation: 'storage' };
      const page = await (previous ? update(previous.id, job.title, storage) : create(job, storage));
      const id = idOf('confluence', page);
      const { base = `${site()}/wiki`, webui } = page._links ?? {};
      const result = withSite({ id, url: webui ? base + webui : '', updated: previous !== null }, site());
      return complete(ctx, 'confluence', result, async () => {
        for (const image of job.images)
          await call(ctx, 'confluence', `${site()}${V1}/content/${id}/child/attachment`, {
            method: 'PUT',
            headers: { authorization, 'x-atlassian-token': 'no-check', accept: 'application/json' },
            body: multipart({ file: [image], minorEdit: 'true' }),
          });
      });
    },
  };
}
