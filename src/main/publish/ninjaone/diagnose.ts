import { objectOrNull, objectsIn, parseJson, textOr } from '@shared/json';
import { instanceLabel, type NinjaDiagnoseOptions } from '@shared/publish/ninjaone';
import { messageFor } from '../../errors';
import { settingsPlace, uploadTestPicture } from './check';
import { api, type NinjaContext } from './context';
import {
  createArticle,
  type NinjaPlace,
  ninjaImageSrc,
  readDocument,
  remove,
  searchGlobal,
} from './documents';
import { IMG_TAG, safeHtml, safeUrl, withoutQueries } from './safeToShare';

const MAX_READS = 8;
const READ_PAUSE_MS = 1500;

async function signedLinks(ctx: NinjaContext, id: number): Promise<string> {
  try {
    const answer = await api(ctx, 'GET', `/v2/knowledgebase/article/${id}/signed-urls`);
    const links = Object.entries(objectOrNull(parseJson(answer, answer)) ?? {});
    const shown = links.slice(0, 4).map(([name, url]) => `${name} → ${safeUrl(String(url))}`);
    return links.length > 0 ? `${links.length} (${shown.join('; ')})` : '0';
  } catch (error) {
    return `couldn’t read (${messageFor(error)})`;
  }
}

function surroundings(html: string): string {
  // Cut after cleaning: an address that is cut in two would not be recognised as one.
  const safe = safeHtml(html);
  const at = safe.search(IMG_TAG);
  return safe.slice(Math.max(0, at - 120), at + 400);
}

async function describe(ctx: NinjaContext, id: number, label: string): Promise<string[]> {
  const article = await readDocument(ctx, id);
  const html = article.content?.html ?? '';
  const attachments = article.attachments ?? [];
  const tags = html.match(IMG_TAG) ?? [];
  const name = article.name ? ` “${article.name}”` : '';
  const kind = article.isNinjaArticle === false ? ' (uploaded file)' : '';
  return [
    `${label}: article ${id}${name}${kind}, ${html.length} characters of HTML`,
    `  Pictures in the HTML: ${tags.length}`,
    ...tags.slice(0, 4).map((tag) => `  ${safeHtml(tag)}`),
    ...(tags.length > 0 ? [`  Around the first picture: ${surroundings(html)}`] : []),
    `  Attachments: ${attachments.length}`,
    ...attachments
      .slice(0, 6)
      .map(({ id, uploadStatus, metadata: file }) =>
        `  - id ${id ?? '?'}, status ${uploadStatus ?? '?'}, contentId ${file?.contentId ?? '?'}, inline ${file?.inline ?? '?'}, ${file?.mimeType ?? ''} ${file?.name ?? ''}`.trimEnd(),
      ),
    `  Signed links: ${await signedLinks(ctx, id)}`,
  ];
}

async function describeNamed(
  ctx: NinjaContext,
  name: string,
  { organizationId }: NinjaPlace,
): Promise<string[]> {
  const label = 'Made in NinjaOne';
  const results = (search: Promise<unknown>) => search.catch(() => []).then(objectsIn);
  const found = await results(searchGlobal(ctx, name));
  if (organizationId) {
    const query = `organizationIds=${organizationId}&articleName=${encodeURIComponent(name)}`;
    found.push(...(await results(api(ctx, 'GET', `/v2/knowledgebase/organization/articles?${query}`))));
  }
  const entries = found.filter(({ id }) => typeof id === 'number');
  const entry =
    entries.find((each) => textOr(each.name, '').toLowerCase() === name.toLowerCase()) ?? entries[0];
  if (entry)
    return describe(ctx, entry.id as number, label).catch((error) => [
      `${label}: couldn’t read it (${messageFor(error)})`,
    ]);
  const searched = organizationId ? 'global and the chosen organization' : 'the global knowledge base';
  return [`${label}: no article called “${name}” found (searched ${searched})`];
}

async function describeTestArticle(ctx: NinjaContext, place: NinjaPlace, keep: boolean): Promise<string[]> {
  const lines: string[] = [];
  const contentId = await uploadTestPicture(ctx).catch((error) => {
    lines.push(`Upload: failed (${messageFor(error)})`);
    return undefined;
  });
  lines.push(`Upload: ${contentId ? `contentId ${contentId}` : 'NinjaOne didn’t take the picture'}`);

  const time = new Date().toISOString().slice(0, 19).replace('T', ' ');
  const name = keep ? `Dovra screenshot test ${time} (you can delete this)` : 'Dovra connection check';
  const html =
    `<p>Dovra screenshot test.${keep ? ' You can delete this article.' : ''}</p>` +
    `<p><img src="${ninjaImageSrc(contentId)}" alt="Dovra test picture" width="160" /></p>`;
  let id = 0;
  try {
    id = await createArticle(ctx, name, html, place);
    for (let read = 0; read < MAX_READS; read += 1) {
      const { attachments } = await readDocument(ctx, id);
      if (!attachments?.some(({ uploadStatus }) => uploadStatus === 'PROCESSING')) break;
      await ctx.wait(READ_PAUSE_MS);
    }
    lines.push(...(await describe(ctx, id, 'From Dovra')));
  } catch (error) {
    lines.push(`From Dovra: NinjaOne refused the test article (${messageFor(error)})`);
  }
  if (id && keep) {
    const folder = ctx.settings.folder.trim() && ` (folder ${ctx.settings.folder})`;
    lines.push(
      `The test article was kept in NinjaOne${folder}, so you can open it and see whether the picture shows.`,
    );
  } else if (id) await remove(ctx, id);
  return lines;
}

/** A report on how the instance stores pictures, without keys, tokens or signatures. */
export async function diagnose(
  ctx: NinjaContext,
  { articleName, keep }: NinjaDiagnoseOptions,
): Promise<string> {
  const place = await settingsPlace(ctx);
  const { host, auth } = ctx.account;
  const name = articleName?.trim();
  const lines = [
    `Dovra NinjaOne screenshot report · ${instanceLabel(host)} · ${auth === 'signin' ? 'signed in' : 'API client'}`,
    ...(name ? await describeNamed(ctx, name, place) : []),
    ...(await describeTestArticle(ctx, place, keep)),
  ];
  return withoutQueries(lines.join('\n'));
}
