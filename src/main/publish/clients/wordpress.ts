import { decodeEntities } from '@shared/export/richtext';
import type { PublishImage } from '@shared/publish';
import { siteUrl } from '@shared/publish/addresses';
import { toWordpress, wordpressTitle } from '@shared/publish/wordpress';
import { call, notFound, PublishError } from '../http';
import { basicAuth, idOf, jsonRequest, type PublishClient, type PublishContext } from './client';
import { requireSameSite, withSite } from './siteOfRecord';

interface Post {
  id?: number;
  link?: string;
  status?: string;
  /** Without a time zone. */
  modified_gmt?: string;
  title?: { raw?: string; rendered?: string };
  guid?: { raw?: string };
}

const mimeExt = (mime: string) => (mime.includes('jpeg') ? 'jpg' : 'png');

export function wordpress(ctx: PublishContext): PublishClient {
  const settings = ctx.settings.wordpress;
  const authorization = basicAuth(settings.user, ctx.secret.replace(/\s/g, ''));
  const collection = settings.type === 'post' ? '/posts' : '/pages';

  function site(): string {
    const address = siteUrl(settings.site);
    if (!address) throw new PublishError('Enter your WordPress site address, e.g. https://example.com');
    return address;
  }
  const address = (path: string) => `${site()}/wp-json/wp/v2${path}`;
  const send = async <Answer>(method: string, path: string, body?: object) =>
    call<Answer>(ctx, 'wordpress', address(path), jsonRequest(authorization, method, body));

  async function upload({ name, bytes, mime }: PublishImage): Promise<string> {
    const file = name.replace(/[^\w.-]/g, '_') || `image.${mimeExt(mime)}`;
    const media = await call<{ source_url?: string }>(ctx, 'wordpress', address('/media'), {
      method: 'POST',
      headers: {
        authorization,
        'content-type': mime,
        'content-disposition': `attachment; filename="${file}"`,
      },
      body: bytes,
    });
    return media.source_url ?? '';
  }

  return {
    async test() {
      const { name } = await send<{ name?: string }>('GET', '/users/me?context=edit');
      return decodeEntities(name || 'Connected');
    },

    async destinations(query) {
      const search = query.trim() && `&search=${encodeURIComponent(query)}`;
      const pages = await send<Post[]>('GET', `/pages?per_page=25&_fields=id,title,link${search}`);
      return (Array.isArray(pages) ? pages : []).map(({ id, title }) => ({
        id: String(id),
        title: decodeEntities(title?.rendered?.replace(/<[^>]*>/g, '') ?? '') || `Page ${id}`,
      }));
    },

    async publish(job, previous) {
      const path = previous && `${collection}/${encodeURIComponent(previous.id)}`;
      if (previous) {
        await requireSameSite('wordpress', previous, site(), async () => {
          const fields = 'link,title,modified_gmt,guid';
          const page = await send<Post>('GET', `${path}?context=edit&_fields=${fields}`);
          return {
            link: page.link,
            title: decodeEntities(page.title?.raw ?? ''),
            changedAt: `${page.modified_gmt}Z`,
            firstLink: page.guid?.raw,
          };
        });
      }
      const sources = new Map<string, string>();
      for (const image of job.images) sources.set(image.name, await upload(image));
      const text = {
        title: wordpressTitle(job.title),
        content: toWordpress(job.doc, (name) => sources.get(name) ?? '', job),
      };
      const parent = (settings.type === 'page' && Number(job.parentId ?? settings.parentId)) || undefined;
      const post = path
        ? await send<Post>('POST', path, text)
        : await send<Post>('POST', collection, { ...text, status: settings.status, parent });
      // WordPress updates a page in the trash and answers 200.
      if (post.status === 'trash') throw notFound('wordpress');
      return withSite(
        { id: idOf('wordpress', post), url: post.link ?? '', updated: previous !== null },
        site(),
      );
    },
  };
}
