export const twoDigits = (n: number) => String(n).padStart(2, '0');

/** A calendar day in the person's date format; `month` counts from 1. */
export function dateText(year: number, month: number, day: number, format: string): string {
  const [mm, dd] = [twoDigits(month), twoDigits(day)];
  if (format === 'DD/MM/YYYY') return `${dd}/${mm}/${year}`;
  return format === 'YYYY-MM-DD' ? `${year}-${mm}-${dd}` : `${mm}/${dd}/${year}`;
}
