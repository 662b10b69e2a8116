interface NumberRange {
  min: number;
  max: number;
  step: number;
  /** Only multiples of the step count. */
  snap: boolean;
}

function read(text: string): number | null {
  const number = Number(text);
  return text.trim() !== '' && Number.isFinite(number) ? number : null;
}

const rounded = (number: number, decimals: number) => Number(number.toFixed(decimals));

export function shownNumber(value: number): string {
  return Number.isFinite(value) ? String(rounded(value, 2)) : '0';
}

/** The number to take while the person still types: only one that already fits. */
export function typedNumber(text: string, { min, max, step, snap }: NumberRange): number | null {
  const number = read(text);
  if (number === null || number < min || number > max) return null;
  const steps = number / step;
  return snap && Math.abs(steps - Math.round(steps)) > 1e-6 ? null : number;
}

/** The number to take when the person is done: any readable text is brought into the range. */
export function settledNumber(text: string, { min, max, step, snap }: NumberRange): number | null {
  const number = read(text);
  if (number === null) return null;
  const onGrid = snap ? Math.round(number / step) * step : number;
  return Math.min(max, Math.max(min, rounded(onGrid, 6)));
}
