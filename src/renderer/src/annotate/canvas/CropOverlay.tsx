import { FONT_FAMILY } from '@shared/annotations/text';
import type { ImageRect, Size } from '@shared/geometry';
import { BoxHandles } from './handles';

export function CropOverlay({ crop, image, k }: { crop: ImageRect; image: Size; k: number }) {
  const { x, y, width, height } = crop;
  const thirds = [1 / 3, 2 / 3].map(
    (share) => `M${x + width * share} ${y}v${height}M${x} ${y + height * share}h${width}`,
  );
  return (
    <>
      <path
        d={`M0 0H${image.width}V${image.height}H0ZM${x} ${y}h${width}v${height}h${-width}Z`}
        fill="rgba(15,23,42,0.55)"
        fillRule="evenodd"
      />
      <rect
        data-handle="crop"
        {...crop}
        fill="transparent"
        stroke="#ffffff"
        strokeWidth={1.5 * k}
        cursor="move"
      />
      <path d={thirds.join('')} stroke="#ffffff" strokeOpacity={0.5} strokeWidth={k} />
      <BoxHandles box={crop} k={k} prefix="crop-" />
      <text
        x={x + 6 * k}
        y={y - 8 * k}
        fontSize={12 * k}
        fontFamily={FONT_FAMILY}
        fill="#ffffff"
        stroke="rgba(15,23,42,0.7)"
        strokeWidth={3 * k}
        paintOrder="stroke"
      >
        {Math.round(width)} × {Math.round(height)}
      </text>
    </>
  );
}
