import { clampCrop } from '@shared/annotations/drawShape';
import type { ImageRect, Size } from '@shared/geometry';
import { sameRect } from '@shared/rects';
import { useEffectEvent, useLayoutEffect, useState } from 'react';
import { annotate, useAnnotate } from '../store';

/** The crop frame that is being edited. Leaving the crop tool applies it. */
export function usePendingCrop(image: Size) {
  const [pendingCrop, setPendingCrop] = useState<ImageRect | null>(null);
  const cropping = useAnnotate(({ tool }) => tool === 'crop');
  const apply = useEffectEvent((frame: ImageRect) => {
    const { annotations, crop, change } = annotate();
    const next = clampCrop(frame, image);
    if (!sameRect(next, crop)) change(annotations, next);
    setPendingCrop(null);
  });
  useLayoutEffect(() => {
    if (!cropping && pendingCrop) apply(pendingCrop);
  }, [cropping, pendingCrop]);
  return { pendingCrop, setPendingCrop };
}
