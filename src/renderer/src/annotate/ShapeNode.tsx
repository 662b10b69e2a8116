import type { EllipseMark, PenMark, RectMark } from '@shared/annotations';
import { bounds } from '@shared/annotations/geometry';
import { toPoints } from '@shared/annotations/polyline';
import { fmt } from '@shared/annotations/shapes';
import { centerOf, growRect } from '@shared/rects';
import { dash } from './layers';
import { Shadow } from './Shadow';

type ShapeMark = RectMark | EllipseMark | PenMark;

export function ShapeNode({ mark }: { mark: ShapeMark }) {
  const { style } = mark;
  return (
    <g opacity={style.opacity} stroke={style.stroke} strokeWidth={style.strokeWidth}>
      <Shadow area={growRect(bounds(mark), style.strokeWidth)} on={style.shadow}>
        {outline(mark)}
      </Shadow>
    </g>
  );
}

function outline(mark: ShapeMark) {
  if (mark.kind === 'pen') {
    const points = toPoints(mark.points).map(({ x, y }) => `${fmt(x)} ${fmt(y)}`);
    return <path d={`M${points.join('L')}`} fill="none" strokeLinecap="round" strokeLinejoin="round" />;
  }
  const { x, y, width, height, style } = mark;
  const paint = { fill: style.fill, ...dash(style) };
  if (mark.kind === 'rect')
    return <rect x={x} y={y} width={width} height={height} rx={mark.radius} {...paint} />;
  const center = centerOf(mark);
  return <ellipse cx={center.x} cy={center.y} rx={width / 2} ry={height / 2} {...paint} />;
}
