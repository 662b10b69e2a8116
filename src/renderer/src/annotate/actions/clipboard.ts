import type { Annotation } from '@shared/annotations';
import { pictureAddress } from '@shared/pictureAddress';
import { attempt } from '@/lib/actions';
import { annotate, selectedMarks } from '../store';
import { addAndSelect, COPY_OFFSET, copiesOf } from './marks';

/** Lasts across steps and guides, and is never saved. */
export const annotationClipboard = { items: [] as Annotation[], pastes: 0, guideId: '' };

export function copySelection(): void {
  Object.assign(annotationClipboard, {
    items: selectedMarks(),
    pastes: 0,
    guideId: annotate().session?.guideId,
  });
}

export async function pasteAnnotations(): Promise<void> {
  const { session, stepId, annotations } = annotate();
  if (!session) return;
  annotationClipboard.pastes += 1;
  const { items, pastes, guideId } = annotationClipboard;
  const besideOriginals = items.every((item) => annotations.some(({ id }) => id === item.id));
  const copies = copiesOf(items, besideOriginals ? COPY_OFFSET * pastes : 0);
  if (guideId === session.guideId) return addAndSelect(copies);
  const brought = await attempt(() =>
    Promise.all(copies.map((mark) => bringAlong(mark, guideId, session.guideId))),
  );
  if (brought && annotate().stepId === stepId) addAndSelect(brought);
}

/** A picture mark names a file in its own guide's folder. */
async function bringAlong(mark: Annotation, from: string, to: string): Promise<Annotation> {
  if (mark.kind !== 'image') return mark;
  const response = await fetch(pictureAddress(from, mark.file)).catch(() => null);
  if (!response?.ok) throw new Error('The copied picture no longer exists.');
  return { ...mark, file: await api.steps.addAsset(to, new Uint8Array(await response.arrayBuffer())) };
}
