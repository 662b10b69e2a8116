import type { NinjaSettings } from '@shared/publish/ninjaone';
import { saveSettings } from '@/lib/saveSettings';

export const saveNinja = (ninjaone: Partial<NinjaSettings>) => saveSettings({ publish: { ninjaone } });
