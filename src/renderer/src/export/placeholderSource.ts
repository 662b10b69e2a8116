import { activeBrand } from '@shared/brand';
import type { PlaceholderSource } from '@shared/export/placeholderValues';
import type { AppSettings } from '@shared/settings';
import { formatDate } from '@/lib/format';

/** What a guide's placeholders are filled from, as of now. */
export function placeholderSource(
  guide: PlaceholderSource['guide'],
  { placeholders, general, brand }: Pick<AppSettings, 'placeholders' | 'general' | 'brand'>,
): PlaceholderSource {
  const now = new Date().toISOString();
  return {
    guide,
    globalPlaceholders: placeholders,
    company: activeBrand(brand)?.name ?? '',
    date: formatDate(now, general.dateFormat, false),
    dateTime: formatDate(now, general.dateFormat),
  };
}
