import type { CalloutMark, TextMark, TextStyle } from '@shared/annotations';
import { bubbleBox } from '@shared/annotations/geometry';
import { calloutPath } from '@shared/annotations/shapes';
import { FONT_FAMILY, layoutText, lineHeight, textPadding } from '@shared/annotations/text';
import { textDirection } from '@shared/export/direction';
import type { Rect } from '@shared/geometry';
import { growRect, unionRects } from '@shared/rects';
import { Shadow } from './Shadow';

/** SVG counts from the side on which a text starts. */
const ANCHORS = {
  ltr: { left: 'start', center: 'middle', right: 'end' },
  rtl: { left: 'end', center: 'middle', right: 'start' },
} as const;

function anchorX(box: Rect, { align }: TextStyle, padding: number): number {
  if (align === 'center') return box.x + box.width / 2;
  return align === 'right' ? box.x + box.width - padding : box.x + padding;
}

interface TextLinesProps {
  box: Rect;
  lines: readonly string[];
  textStyle: TextStyle;
}

function TextLines({ box, lines, textStyle }: TextLinesProps) {
  const padding = textPadding(textStyle);
  const height = lineHeight(textStyle);
  const x = anchorX(box, textStyle, padding);
  const outlined = textStyle.outline && textStyle.outline !== 'none';
  const direction = textDirection(lines.join(' '));
  return (
    <text
      fontFamily={FONT_FAMILY}
      fontSize={textStyle.fontSize}
      fontWeight={textStyle.bold ? 700 : 400}
      fontStyle={textStyle.italic ? 'italic' : 'normal'}
      textAnchor={ANCHORS[direction][textStyle.align] ?? 'start'}
      fill={textStyle.color}
      stroke={outlined ? textStyle.outline : 'none'}
      strokeWidth={Math.max(2, textStyle.fontSize / 7)}
      strokeLinejoin="round"
      paintOrder="stroke"
      style={{ whiteSpace: 'pre', direction }}
    >
      {lines.map((line, i) => (
        <tspan
          key={i}
          x={x}
          y={box.y + padding + 0.78 * height + i * height}
          style={{ unicodeBidi: 'isolate' }}
        >
          {line}
        </tspan>
      ))}
    </text>
  );
}

export function TextNode({ mark }: { mark: TextMark }) {
  const { textStyle } = mark;
  const { lines, height } = layoutText(mark.text, mark.width, textStyle);
  const box = { x: mark.x, y: mark.y, width: mark.width, height };
  return (
    <>
      {textStyle.background && textStyle.background !== 'none' && (
        <rect {...box} rx={6} fill={textStyle.background} />
      )}
      <TextLines box={box} lines={lines} textStyle={textStyle} />
    </>
  );
}

export function CalloutNode({ mark }: { mark: CalloutMark }) {
  const { style, textStyle } = mark;
  const { lines } = layoutText(mark.text, mark.width, textStyle);
  const box = bubbleBox(mark);
  const tail = { x: mark.tailX, y: mark.tailY, width: 0, height: 0 };
  const area = growRect(unionRects([box, tail]) as Rect, 2 * style.strokeWidth);
  return (
    <g opacity={style.opacity}>
      <Shadow area={area} on={style.shadow}>
        <path
          d={calloutPath({ ...mark, ...box })}
          fill={!style.fill || style.fill === 'none' ? '#ffffff' : style.fill}
          stroke={style.stroke}
          strokeWidth={style.strokeWidth}
          strokeLinejoin="round"
        />
        <TextLines box={box} lines={lines} textStyle={textStyle} />
      </Shadow>
    </g>
  );
}
