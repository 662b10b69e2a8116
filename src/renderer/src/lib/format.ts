import { dateText, twoDigits } from '@shared/dateText';

/** A local date in the person's format, with the time on the 24-hour clock; "" for an unreadable time. */
export function formatDate(iso: string, format: string, withTime = true): string {
  const at = new Date(iso);
  if (Number.isNaN(at.getTime())) return '';
  const date = dateText(at.getFullYear(), at.getMonth() + 1, at.getDate(), format);
  return withTime ? `${date} ${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}` : date;
}

/** "1 step", "3 steps", "2 copies". */
export function plural(n: number, one: string, many = `${one}s`): string {
  return `${n} ${n === 1 ? one : many}`;
}
