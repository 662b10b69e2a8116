import { formatDate } from '@/lib/format';
import { useSettings } from '@/stores/settings';

/** Formatters for the person's date format; a missing time gives "". */
export function useDates() {
  const format = useSettings((state) => state.settings.general.dateFormat);
  const day = (iso: string | null) => formatDate(iso ?? '', format, false);
  return {
    day,
    /** Such as " on 03/14/2026". */
    onDay: (iso: string | null) => (iso ? ` on ${day(iso)}` : ''),
    dayAndTime: (iso: string) => formatDate(iso, format),
  };
}
