import type { KeysMark } from '@shared/annotations';
import { keysLayout } from '@shared/annotations/shapes';
import { FONT_FAMILY } from '@shared/annotations/text';

const LIGHT = { face: '#ffffff', edge: '#cbd5e1', letters: '#0f172a' };
const DARK = { face: '#1e293b', edge: '#0f172a', letters: '#f8fafc' };

export function KeysNode({ mark }: { mark: KeysMark }) {
  const { y, size } = mark;
  const { caps, plus } = keysLayout(mark);
  const colors = mark.dark ? DARK : LIGHT;
  const corner = 0.18 * size;
  return (
    <g fontFamily={FONT_FAMILY} textAnchor="middle">
      {caps.map(({ x, width, label }) => (
        <g key={x}>
          <rect x={x} y={y + 0.08 * size} width={width} height={size} rx={corner} fill={colors.edge} />
          <rect
            x={x}
            y={y}
            width={width}
            height={size}
            rx={corner}
            fill={colors.face}
            stroke={colors.edge}
            strokeWidth={Math.max(1, size / 24)}
          />
          <text
            x={x + width / 2}
            y={y + size / 2}
            dy="0.35em"
            fontSize={0.42 * size}
            fontWeight={600}
            fill={colors.letters}
          >
            {label}
          </text>
        </g>
      ))}
      {plus.map((x) => (
        <text
          key={x}
          x={x}
          y={y + size / 2}
          dy="0.35em"
          fontSize={0.5 * size}
          fontWeight={700}
          fill="#334155"
          stroke="#ffffff"
          strokeWidth={size / 10}
          strokeLinejoin="round"
          paintOrder="stroke"
        >
          +
        </text>
      ))}
    </g>
  );
}
