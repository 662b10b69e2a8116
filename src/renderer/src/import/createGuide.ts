import type { ImportedImage } from '@shared/docimport/document';
import type { DraftNote, ImportDraft } from '@shared/docimport/draft';
import { paragraph } from '@shared/docimport/text';
import { type ClickMarkers, clickStep } from '@shared/docimport/video/clickSteps';
import type { Callout, Guide } from '@shared/records';

const newId = () => crypto.randomUUID();

const toCallout = ({ type, title, text }: DraftNote): Callout => ({
  id: newId(),
  type,
  position: 'after-title',
  title,
  // Plain text that names a tag would be taken for markup.
  description: text.includes('<') ? paragraph(text) : text,
});

export async function createGuideFromDraft(
  { title, introHtml, steps }: ImportDraft,
  images: ImportedImage[],
  folderId: string | null,
  onProgress: (done: number, total: number) => void,
  markers?: ClickMarkers,
): Promise<Guide> {
  const guide = await api.guides.create({ title, folderId });
  if (introHtml) await api.guides.update(guide.id, { description: introHtml });

  // The library stores pictures only as new steps. These lend their files and go at the end.
  const pictureOf = (index: number | null) => (index === null ? undefined : images[index]);
  const used = [...new Set(steps.flatMap(({ image }) => pictureOf(image) ?? []))];
  const files = used.map(({ bytes }) => bytes);
  const temporary = files.length ? await api.steps.addImages(guide.id, files, null) : [];

  let parentId: string | null = null;
  for (const [index, { title, html, image, depth, section, notes, click }] of steps.entries()) {
    onProgress(index, steps.length);
    const picture = pictureOf(image);
    const { id } = await api.steps.create(guide.id, {
      title,
      description: html,
      parentId: depth ? parentId : null,
      imagePath: picture ? temporary[used.indexOf(picture)]!.imagePath : null,
      settings: { ...(section && { contentBlock: true }), textBlocks: notes.map(toCallout) },
      ...(click && picture && clickStep(click, picture, markers, newId)),
    });
    if (!depth && !section) parentId = id;
  }

  if (temporary.length) {
    const ids = temporary.map(({ id }) => id);
    await api.steps.trash(ids);
    await api.steps.purge(ids);
  }
  onProgress(steps.length, steps.length);
  return (await api.guides.get(guide.id).catch(() => null)) ?? guide;
}
