import type { BadgeMark, ClickMarker } from '@shared/annotations';
import { FONT_FAMILY } from '@shared/annotations/text';
import { squareAround } from '@shared/rects';

/** A number on a disc or square. */
export function BadgeNode({ mark }: { mark: BadgeMark }) {
  const { x, y, size, value } = mark;
  const plate = { fill: mark.color, stroke: '#ffffff', strokeWidth: Math.max(1.5, size / 16) };
  return (
    <>
      {mark.shape === 'square' ? (
        <rect {...squareAround(mark, size)} rx={0.2 * size} {...plate} />
      ) : (
        <circle cx={x} cy={y} r={size / 2} {...plate} />
      )}
      <text
        x={x}
        y={y}
        dy="0.35em"
        textAnchor="middle"
        fontFamily={FONT_FAMILY}
        fontWeight={700}
        fontSize={(value > 9 ? 0.48 : 0.58) * size}
        fill={mark.textColor}
      >
        {value}
      </text>
    </>
  );
}

export function ClickMarkerNode({ mark }: { mark: ClickMarker }) {
  const { x, y, size } = mark;
  const line = { stroke: mark.stroke, strokeWidth: 3 };
  if (mark.shape === 'outline') {
    const { width = size, height = size } = mark;
    return <rect x={x} y={y} width={width} height={height} rx={6} fill="none" {...line} />;
  }
  if (mark.shape === 'rect') return <rect {...squareAround(mark, size)} rx={4} fill={mark.fill} {...line} />;
  return <circle cx={x} cy={y} r={size / 2} fill={mark.fill} {...line} />;
}
