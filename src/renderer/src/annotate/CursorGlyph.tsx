import type { CursorMark } from '@shared/annotations';

const ARROW = 'M0 0V19L4.6 14.6L7.8 22L10.8 20.7L7.6 13.5H14Z';

const HAND = [
  'M0 0C1.2 0 2.2 1 2.2 2.2V9.5',
  'C3.6 8.4 5.6 9.2 5.6 11C7 10.2 9 11.2 9 13.1C10.4 12.4 12.2 13.5 12.2 15.4',
  'C12.5 16.8 12.6 18.2 12.5 19.6C12.3 23.4 10.2 26 6.6 26H3.4C1.7 26 0.4 25.2 -0.6 23.6',
  'L-4.5 16.5C-5.4 14.8 -3.4 13 -2.2 15V2.2C-2.2 1 -1.2 0 0 0Z',
].join('');

const BEAM = 'M0 -10V10M-4 -10H4M-4 10H4';

/** A drawn mouse pointer with its hot spot on the point. */
export function CursorGlyph({ mark: { x, y, cursor } }: { mark: CursorMark }) {
  const place = `translate(${x} ${y})`;
  if (cursor === 'text') {
    return (
      <path transform={place} d={BEAM} fill="none" stroke="#111827" strokeWidth={2} strokeLinecap="round" />
    );
  }
  const mac = cursor === 'mac-pointer' || cursor === 'mac-hand';
  const hand = cursor === 'windows-hand' || cursor === 'mac-hand';
  return (
    <path
      transform={place}
      d={hand ? HAND : ARROW}
      fill={mac ? '#111827' : '#ffffff'}
      stroke={mac ? '#ffffff' : '#111827'}
      strokeWidth={1.4}
      strokeLinejoin="round"
    />
  );
}
