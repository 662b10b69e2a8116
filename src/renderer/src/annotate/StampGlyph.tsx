import type { StampIcon, StampMark } from '@shared/annotations';
import { useIcons } from './icons';

/** A stamp that shows an icon of the icon set. */
export function IconGlyph({ mark }: { mark: StampMark }) {
  const icons = useIcons();
  const name = mark.glyph ?? '';
  const Icon = icons && Object.hasOwn(icons, name) ? icons[name] : null;
  if (!Icon) return null;
  const { x, y, size, color } = mark;
  const centred = (side: number) => ({ x: x - side / 2, y: y - side / 2, size: side });
  if (mark.plain) {
    return (
      <>
        <Icon {...centred(size)} color="#ffffff" strokeWidth={4.5} />
        <Icon {...centred(size)} color={color} strokeWidth={2.2} />
      </>
    );
  }
  return (
    <>
      <circle
        cx={x}
        cy={y}
        r={size / 2}
        fill={color}
        stroke="#ffffff"
        strokeWidth={Math.max(1.2, size / 20)}
      />
      <Icon {...centred(0.56 * size)} color="#ffffff" strokeWidth={2.4} />
    </>
  );
}

/** Drawn in a box of 24 by 24. */
const STAMP_PATHS: Readonly<Record<StampIcon, { d: string; filled?: boolean }>> = {
  check: { d: 'M6.5 12.5L10 16L17.5 8' },
  cross: { d: 'M8 8L16 16M16 8L8 16' },
  warning: { d: 'M12 6.5V13.5M12 17V17.5' },
  info: { d: 'M12 7V7.5M12 11V17' },
  question: { d: 'M9.3 9.3A2.8 2.8 0 1 1 13.4 11.8C12.5 12.3 12 12.9 12 14M12 17V17.5' },
  star: {
    d: 'M12 5.8L13.9 9.7L18.2 10.3L15.1 13.3L15.8 17.6L12 15.6L8.2 17.6L8.9 13.3L5.8 10.3L10.1 9.7Z',
    filled: true,
  },
  heart: {
    d: 'M12 17.5C8.5 15 6.5 12.8 6.5 10.3A3 3 0 0 1 12 8.7A3 3 0 0 1 17.5 10.3C17.5 12.8 15.5 15 12 17.5Z',
    filled: true,
  },
  pointer: { d: 'M9 7L16.5 12L9 17Z', filled: true },
};

/** A stamp with one of the built-in symbols. */
export function StampGlyph({ mark: { x, y, size, icon, color } }: { mark: StampMark }) {
  if (!Object.hasOwn(STAMP_PATHS, icon)) return null;
  const { d, filled } = STAMP_PATHS[icon];
  return (
    <g transform={`translate(${x - size / 2} ${y - size / 2}) scale(${size / 24})`}>
      <circle cx={12} cy={12} r={11.5} fill={color} stroke="#ffffff" strokeWidth={1.2} />
      <path
        d={d}
        fill={filled ? '#ffffff' : 'none'}
        stroke="#ffffff"
        strokeWidth={filled ? 0.8 : 2.4}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </g>
  );
}
