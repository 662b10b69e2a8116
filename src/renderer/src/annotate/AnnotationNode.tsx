import type { Annotation, HighlightMark, PictureMark, SpotlightMark } from '@shared/annotations';
import type { Size } from '@shared/geometry';
import { memo } from 'react';
import { ArrowNode } from './ArrowNode';
import { BlurNode } from './BlurNode';
import { CursorGlyph } from './CursorGlyph';
import { KeysNode } from './KeysNode';
import { MagnifyNode } from './MagnifyNode';
import { BadgeNode, ClickMarkerNode } from './PointNode';
import type { RenderContext } from './renderContext';
import { ShapeNode } from './ShapeNode';
import { IconGlyph, StampGlyph } from './StampGlyph';
import { CalloutNode, TextNode } from './TextNode';

interface AnnotationNodeProps {
  mark: Annotation;
  context: RenderContext;
}

export const AnnotationNode = memo(function AnnotationNode({ mark, context }: AnnotationNodeProps) {
  return (
    <g data-kind={mark.kind} data-id={mark.id}>
      {content(mark, context)}
    </g>
  );
});

function content(mark: Annotation, context: RenderContext) {
  switch (mark.kind) {
    case 'blur':
      return <BlurNode blur={mark} context={context} />;
    case 'rect':
    case 'ellipse':
    case 'pen':
      return <ShapeNode mark={mark} />;
    case 'arrow':
      return <ArrowNode mark={mark} />;
    case 'text':
      return <TextNode mark={mark} />;
    case 'callout':
      return <CalloutNode mark={mark} />;
    case 'badge':
      return <BadgeNode mark={mark} />;
    case 'highlight':
      return <HighlightNode mark={mark} />;
    case 'spotlight':
      return <SpotlightNode mark={mark} image={context} />;
    case 'magnify':
      return <MagnifyNode mark={mark} context={context} />;
    case 'stamp':
      return mark.glyph ? <IconGlyph mark={mark} /> : <StampGlyph mark={mark} />;
    case 'keys':
      return <KeysNode mark={mark} />;
    case 'image':
      return <PictureNode mark={mark} address={context.assetUrl(mark.file)} />;
    case 'cursor':
      return <CursorGlyph mark={mark} />;
    case 'click-marker':
      return <ClickMarkerNode mark={mark} />;
  }
}

/** Like a felt pen: what lies beneath stays readable. */
function HighlightNode({ mark: { x, y, width, height, color } }: { mark: HighlightMark }) {
  const look = { fill: color, opacity: 0.38, style: { mixBlendMode: 'multiply' } } as const;
  return <rect x={x} y={y} width={width} height={height} rx={3} {...look} />;
}

/** Darkens the whole picture but for its box. */
function SpotlightNode({ mark, image }: { mark: SpotlightMark; image: Size }) {
  const { x, y, width, height } = mark;
  const r = Math.min(mark.radius || 0, width / 2, height / 2);
  const [right, bottom] = [x + width, y + height];
  const hole = [
    `M${x + r} ${y}H${right - r}Q${right} ${y} ${right} ${y + r}`,
    `V${bottom - r}Q${right} ${bottom} ${right - r} ${bottom}`,
    `H${x + r}Q${x} ${bottom} ${x} ${bottom - r}V${y + r}Q${x} ${y} ${x + r} ${y}Z`,
  ].join('');
  return (
    <path
      d={`M0 0H${image.width}V${image.height}H0Z${hole}`}
      fill="#0f172a"
      fillRule="evenodd"
      opacity={mark.dim}
    />
  );
}

function PictureNode({ mark, address }: { mark: PictureMark; address: string }) {
  const { x, y, width, height } = mark;
  return address ? <image x={x} y={y} width={width} height={height} href={address} /> : null;
}
