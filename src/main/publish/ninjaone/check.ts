import { baseFolder, ninjaFolderPath } from '@shared/publish/ninjaone';
import { location, type NinjaContext } from './context';
import { createArticle, linked, type NinjaPlace, ninjaImageSrc, remove, uploadImages } from './documents';
import { validateOrganization } from './organizations';

/** 16 × 8 pixels, blue and white. */
const CHECK_PNG =
  'iVBORw0KGgoAAAANSUhEUgAAABAAAAAICAIAAAB/FOjAAAAACXBIWXMAAAPoAAAD6AG1e1JrAAAAFklEQVQY02NQTX6NFf3HARhGNdBCAwCudBwQ3OHlSQAAAABJRU5ErkJggg==';
const CHECK_NAME = 'dovra-check.png';

export async function settingsPlace(ctx: NinjaContext): Promise<NinjaPlace> {
  const organizationId = location(undefined, ctx.settings);
  await validateOrganization(ctx, organizationId);
  return { organizationId, folderPath: ninjaFolderPath(baseFolder(ctx.settings)) };
}

/** Answers the picture's content id, unless the instance refused it. */
export async function uploadTestPicture(ctx: NinjaContext): Promise<string | undefined> {
  const picture = { name: CHECK_NAME, mime: 'image/png', bytes: Buffer.from(CHECK_PNG, 'base64') };
  return (await uploadImages(ctx, [picture]))?.get(CHECK_NAME);
}

/** Finds out with a test article whether this instance shows uploaded pictures. */
export async function check(ctx: NinjaContext): Promise<'kept' | 'dropped'> {
  const place = await settingsPlace(ctx);
  const contentId = await uploadTestPicture(ctx);
  const html =
    '<p>Dovra checked that it can publish here. This article is deleted right away.</p>' +
    `<p><img src="${ninjaImageSrc(contentId)}" alt="Test picture" width="16" height="8" /></p>`;
  const id = await createArticle(ctx, `Dovra connection check ${Date.now().toString(36)}`, html, place);
  try {
    const finding = contentId && (await linked(ctx, id, [contentId])) ? 'kept' : 'dropped';
    ctx.saveImages(finding);
    return finding;
  } finally {
    await remove(ctx, id);
  }
}
