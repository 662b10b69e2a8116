import { formatDate } from '@/lib/format';
import { useSettings } from '@/stores/settings';

/** Formats a date with its time in the person's date format. */
export function useTime(): (iso: string) => string {
  const dateFormat = useSettings(({ settings }) => settings.general.dateFormat);
  return (iso) => formatDate(iso, dateFormat);
}
