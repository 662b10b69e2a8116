import type { ArrowMark } from '@shared/annotations';
import { bounds } from '@shared/annotations/geometry';
import {
  arrowHeadSize,
  arrowStart,
  arrowTip,
  curveControl,
  fmt,
  headPolygon,
  shaftEnd,
  taperedArrowPolygon,
} from '@shared/annotations/shapes';
import type { Point } from '@shared/geometry';
import { growRect } from '@shared/rects';
import { dash } from './layers';
import { Shadow } from './Shadow';

interface HeadProps {
  from: Point;
  tip: Point;
  mark: ArrowMark;
}

function Head({ from, tip, mark }: HeadProps) {
  const { stroke, strokeWidth } = mark.style;
  const size = arrowHeadSize(strokeWidth);
  if (mark.head === 'dot') {
    return <circle cx={tip.x} cy={tip.y} r={Math.max(strokeWidth * 1.4, size * 0.32)} fill={stroke} />;
  }
  const points = headPolygon(from, tip, size);
  if (mark.head !== 'open') return <polygon points={points} fill={stroke} strokeLinejoin="round" />;
  const [end, left, right] = points.split(' ');
  return (
    <polyline
      points={`${left} ${end} ${right}`}
      fill="none"
      stroke={stroke}
      strokeWidth={strokeWidth}
      strokeLinecap="round"
      strokeLinejoin="round"
    />
  );
}

function Line({ mark }: { mark: ArrowMark }) {
  const { style, heads } = mark;
  const [start, tip] = [arrowStart(mark), arrowTip(mark)];
  const control = mark.variant === 'curved' ? curveControl(mark) : null;
  const atEnd = heads === 'end' || heads === 'both';
  const atStart = heads === 'both';
  const triangle = !mark.head || mark.head === 'triangle';
  const size = arrowHeadSize(style.strokeWidth);
  const to = atEnd && triangle ? shaftEnd(control ?? start, tip, size) : tip;
  const from = atStart && triangle ? shaftEnd(control ?? tip, start, size) : start;
  const pair = (p: Point) => `${fmt(p.x)} ${fmt(p.y)}`;
  return (
    <>
      <path
        d={`M${pair(from)} ${control ? `Q${pair(control)} ` : 'L'}${pair(to)}`}
        fill="none"
        stroke={style.stroke}
        strokeWidth={style.strokeWidth}
        strokeLinecap="round"
        {...dash(style)}
      />
      {atEnd && <Head from={control ?? start} tip={tip} mark={mark} />}
      {atStart && <Head from={control ?? tip} tip={start} mark={mark} />}
    </>
  );
}

export function ArrowNode({ mark }: { mark: ArrowMark }) {
  const { style } = mark;
  const wedge = mark.variant === 'tapered' && mark.heads !== 'none';
  return (
    <g opacity={style.opacity}>
      <Shadow area={growRect(bounds(mark), 12 + 3 * style.strokeWidth)} on={style.shadow}>
        {wedge ? (
          <polygon
            points={taperedArrowPolygon(mark, style.strokeWidth)}
            fill={style.stroke}
            strokeLinejoin="round"
          />
        ) : (
          <Line mark={mark} />
        )}
      </Shadow>
    </g>
  );
}
