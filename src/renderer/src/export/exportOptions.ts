import { EXPORT_FORMATS, type ExportFormat, type ExportOptions } from '@shared/export/options';
import { useSettings } from '@/stores/settings';

const LAST_FORMAT = 'dovra.export.format';

/** The format chosen last on this computer. */
export function lastFormat(): ExportFormat {
  let stored: string | null = null;
  try {
    stored = localStorage.getItem(LAST_FORMAT);
  } catch {
    // Without storage every dialog starts alike.
  }
  return EXPORT_FORMATS.find(({ format }) => format === stored)?.format ?? 'pdf';
}

export function rememberFormat(format: ExportFormat): void {
  try {
    localStorage.setItem(LAST_FORMAT, format);
  } catch {
    // It is only a convenience.
  }
}

/** What was last exported to this format with. */
export function lastOptions(format: ExportFormat): ExportOptions {
  return { ...useSettings.getState().settings.export.last[format] };
}
