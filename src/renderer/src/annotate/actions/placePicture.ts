import { newId } from '@shared/annotations/drawShape';
import { pictureAddress } from '@shared/pictureAddress';
import { centerOf, roundRect } from '@shared/rects';
import { stepById } from '@/editor/store';
import { attempt } from '@/lib/actions';
import { imageSize } from '@/lib/imageSize';
import { stayOpenFor } from '@/lib/stayOpen';
import { annotate } from '../store';
import { addAndSelect } from './marks';

/** Of the visible area's width and height. */
const MAX_SHARE = 0.3;

export const firstImage = (files: FileList | undefined) =>
  [...(files ?? [])].find(({ type }) => type.startsWith('image/'));

/** Stores the picture with the guide and places it in the middle of the visible area. */
export const placePicture = (picture: Blob) => stayOpenFor(() => place(picture));

async function place(picture: Blob): Promise<void> {
  const step = stepById(annotate().stepId);
  if (!step?.imagePath) return;
  const file = await attempt(async () =>
    api.steps.addAsset(step.guideId, new Uint8Array(await picture.arrayBuffer())),
  );
  if (!file) return;
  const size = (await imageSize(pictureAddress(step.guideId, file))) ?? { width: 120, height: 120 };
  const screenshot = (await imageSize(pictureAddress(step.guideId, step.imagePath))) ?? {
    width: 1000,
    height: 800,
  };
  const { stepId, crop, setTool } = annotate();
  if (stepId !== step.id) return;
  const view = crop ?? { x: 0, y: 0, ...screenshot };
  const scale = Math.min(1, (MAX_SHARE * view.width) / size.width, (MAX_SHARE * view.height) / size.height);
  const [width, height] = [Math.round(size.width * scale), Math.round(size.height * scale)];
  const center = centerOf(view);
  const box = roundRect({ x: center.x - width / 2, y: center.y - height / 2, width, height });
  addAndSelect([{ kind: 'image', id: newId(), file, ...box }]);
  setTool('select');
}
