import { defaultExportOptions, type ExportOptions, type ExportPreset } from '@shared/export/options';
import { useSettings } from '@/stores/settings';

function changePresets(change: (presets: ExportPreset[]) => ExportPreset[]): Promise<void> {
  const { settings, update } = useSettings.getState();
  return update({ export: { presets: change(settings.export.presets) } });
}

/** Replaces the format's preset of the same name. Returns the new preset's id. */
export async function savePreset(name: string, options: ExportOptions): Promise<string> {
  const id = crypto.randomUUID();
  const stays = (preset: ExportPreset) => preset.name !== name || preset.options.format !== options.format;
  await changePresets((presets) => [...presets.filter(stays), { id, name, options }]);
  return id;
}

export function deletePreset(id: string): Promise<void> {
  return changePresets((presets) => presets.filter((preset) => preset.id !== id));
}

/** Older presets lack fields: those take their defaults, and the design stays the current one. */
export function presetOptions({ options }: ExportPreset, current: ExportOptions): ExportOptions {
  const { cover, gif, video } = defaultExportOptions;
  return {
    ...defaultExportOptions,
    ...options,
    format: current.format,
    templateId: options.templateId || current.templateId,
    cover: { ...cover, ...options.cover },
    gif: { ...gif, ...options.gif },
    video: { ...video, ...options.video },
  };
}
