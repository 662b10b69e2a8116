import type { ImportedImage } from '@shared/docimport/document';
import type { DraftNote, ImportDraft } from '@shared/docimport/draft';
import { type ClickMarkers, clickStep } from '@shared/docimport/video/clickSteps';
import { sanitizeStored } from '@shared/export/richtext';
import type { Callout, Guide } from '@shared/records';

const newId = () => crypto.randomUUID();

const toCallout = ({ type, title, text }: DraftNote): Callout => ({
  id: newId(),
  type,
  position: 'after-title',
  title,
  description: text,
});

export function createGuideFromDraft(
  { title, introHtml, steps }: ImportDraft,
  images: ImportedImage[],
  folderId: string | null,
  markers?: ClickMarkers,
): Promise<Guide> {
  const pictureOf = (index: number | null) => (index === null ? undefined : images[index]);
  const used = [...new Set(steps.flatMap(({ image }) => pictureOf(image) ?? []))];
  let top: number | null = null;
  const content = steps.map(({ title, html, image, depth, section, notes, click }, index) => {
    const picture = pictureOf(image);
    const parent = depth ? top : null;
    if (!depth && !section) top = index;
    return {
      title,
      description: sanitizeStored(html),
      parent,
      picture: picture ? used.indexOf(picture) : null,
      settings: { ...(section && { contentBlock: true }), textBlocks: notes.map(toCallout) },
      ...(click && picture && clickStep(click, picture, markers, newId)),
    };
  });
  const pictures = used.map(({ bytes }) => bytes);
  return api.guides.createWhole({
    title,
    folderId,
    description: sanitizeStored(introHtml),
    pictures,
    steps: content,
  });
}
