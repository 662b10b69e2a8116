import { type Annotation, type CropRect, isBlur } from '@shared/annotations';
import {
  frameBox,
  type ImageFrame,
  type ImageLook,
  isPlainLook,
  lookFilter,
} from '@shared/annotations/imageLook';
import type { Size } from '@shared/geometry';
import { type ReactNode, type SVGProps, useId, useMemo } from 'react';
import { AnnotationNode } from './AnnotationNode';
import { layered } from './layers';
import { PictureFrame } from './PictureFrame';
import type { HiddenRegions, RenderContext } from './renderContext';
import type { ScreenshotPart } from './screenshotParts';
import { useHiddenRegions } from './useHiddenRegions';

type LiveProps = Pick<
  SVGProps<SVGSVGElement>,
  'className' | 'style' | 'ref' | 'onPointerDown' | 'onPointerMove' | 'onPointerUp' | 'onDoubleClick'
>;

export interface AnnotatedImageProps extends LiveProps {
  imageUrl: string;
  /** Drawn in place of the whole screenshot, where that lies beneath the drawing already. */
  parts?: readonly ScreenshotPart[];
  /** The screenshot's own size. */
  width: number;
  height: number;
  annotations: readonly Annotation[];
  crop: CropRect | null;
  /** The address of a placed picture; empty when there is none to show. */
  assetUrl: (file: string) => string;
  /** What is known of the hidden regions; without it the drawing finds out by itself. */
  hidden?: HiddenRegions;
  /** The drawing's size in output pixels; without it the layout decides. */
  size?: Size;
  /** Without it the drawing is decoration. */
  alt?: string;
  look?: ImageLook;
  frame?: ImageFrame;
  /** Drawn last, above everything and outside any clipping. */
  children?: ReactNode;
}

/**
 * A step's picture: screenshot, crop, colours, frame and marks. Every view and every export shows this one
 * drawing. Inside it everything is measured in pixels of the screenshot.
 */
export function AnnotatedImage({
  imageUrl,
  parts,
  width,
  height,
  annotations,
  crop,
  assetUrl,
  hidden,
  size,
  alt,
  look,
  frame,
  children,
  ...live
}: AnnotatedImageProps) {
  const id = useId();
  const marks = useMemo(() => layered(annotations), [annotations]);
  const blurs = useMemo(() => marks.filter(isBlur), [marks]);
  const found = useHiddenRegions(imageUrl, blurs, hidden !== undefined);
  const regions = hidden ?? found;
  const context = useMemo<RenderContext>(
    () => ({
      screenshotId: `${id}-screenshot`,
      blursId: `${id}-blurs`,
      width,
      height,
      hidden: regions,
      assetUrl,
    }),
    [id, width, height, regions, assetUrl],
  );

  const view = crop ?? { x: 0, y: 0, width, height };
  const framed = frame && frame.style !== 'none' ? frame : null;
  const layout = frameBox(view, framed);
  const { outer } = layout;
  const filter = look && !isPlainLook(look) ? lookFilter(look) : null;
  const draw = (mark: Annotation) => <AnnotationNode key={mark.id} mark={mark} context={context} />;
  const channel = filter && ({ type: 'linear', slope: filter.slope, intercept: filter.intercept } as const);

  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: named by `alt`; a title would show as a tooltip
    <svg
      xmlns="http://www.w3.org/2000/svg"
      // Lines are as wide at every zoom as they were when they were wrapped.
      textRendering="geometricPrecision"
      viewBox={`${outer.x} ${outer.y} ${outer.width} ${outer.height}`}
      // A size in whole pixels is never quite in proportion; centring would leave see-through edges.
      {...(size && { ...size, preserveAspectRatio: 'none' })}
      {...(alt ? { role: 'img', 'aria-label': alt } : { 'aria-hidden': true })}
      {...live}
    >
      <defs>
        <g id={context.screenshotId}>
          {parts?.map((part, i) => <image key={i} {...part} />) ?? (
            <image href={imageUrl} width={width} height={height} />
          )}
        </g>
        {filter && channel && (
          <filter id={`${id}-look`} x={0} y={0} width={1} height={1} colorInterpolationFilters="sRGB">
            <feColorMatrix type="saturate" values={String(filter.saturate)} />
            <feComponentTransfer>
              <feFuncR {...channel} />
              <feFuncG {...channel} />
              <feFuncB {...channel} />
            </feComponentTransfer>
          </filter>
        )}
        {framed && (
          <clipPath id={`${id}-view`}>
            <rect {...layout.inner} rx={layout.radius} />
          </clipPath>
        )}
      </defs>
      {framed && <PictureFrame frame={framed} layout={layout} />}
      <g clipPath={framed ? `url(#${id}-view)` : undefined}>
        <use href={`#${context.screenshotId}`} filter={filter ? `url(#${id}-look)` : undefined} />
        <g id={context.blursId}>{blurs.map(draw)}</g>
        {marks.filter((mark) => !isBlur(mark)).map(draw)}
      </g>
      {children}
    </svg>
  );
}
