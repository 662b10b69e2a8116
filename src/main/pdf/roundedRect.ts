/** How far a Bézier curve's control points lie along the edges to come nearest to a quarter of a circle. */
const ARC = 0.5523;

/** An SVG path; y grows downwards. */
export function roundedRect(x: number, y: number, width: number, height: number, radius: number): string {
  const [right, bottom] = [x + width, y + height];
  const r = Math.min(radius, width / 2, height / 2);
  if (r <= 0.01) return `M ${x} ${y} H ${right} V ${bottom} H ${x} Z`;
  const c = r * (1 - ARC);
  return [
    `M ${x + r} ${y} H ${right - r}`,
    `C ${right - c} ${y} ${right} ${y + c} ${right} ${y + r} V ${bottom - r}`,
    `C ${right} ${bottom - c} ${right - c} ${bottom} ${right - r} ${bottom} H ${x + r}`,
    `C ${x + c} ${bottom} ${x} ${bottom - c} ${x} ${bottom - r} V ${y + r}`,
    `C ${x} ${y + c} ${x + c} ${y} ${x + r} ${y} Z`,
  ].join(' ');
}
