function pad(n: number): string {
  return String(n).padStart(2, '0');
}

/** A local date in the person's format, with the time on the 24-hour clock; "" for an unreadable time. */
export function formatDate(iso: string, format: string, withTime = true): string {
  const at = new Date(iso);
  if (Number.isNaN(at.getTime())) return '';
  const year = String(at.getFullYear());
  const month = pad(at.getMonth() + 1);
  const day = pad(at.getDate());
  const date =
    format === 'DD/MM/YYYY'
      ? `${day}/${month}/${year}`
      : format === 'YYYY-MM-DD'
        ? `${year}-${month}-${day}`
        : `${month}/${day}/${year}`;
  return withTime ? `${date} ${pad(at.getHours())}:${pad(at.getMinutes())}` : date;
}

/** "1 step", "3 steps", "2 copies". */
export function plural(n: number, one: string, many = `${one}s`): string {
  return `${n} ${n === 1 ? one : many}`;
}
