import { dateText, twoDigits } from '@shared/dateText';

export { plural } from '@shared/plural';

/** A local date in the person's format, with the time on the 24-hour clock; "" for an unreadable time. */
export function formatDate(iso: string, format: string, withTime = true): string {
  const at = new Date(iso);
  if (Number.isNaN(at.getTime())) return '';
  const date = dateText(at.getFullYear(), at.getMonth() + 1, at.getDate(), format);
  return withTime ? `${date} ${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}` : date;
}
