import { copyAndTell } from '@/export/clipboard/copyAndTell';
import type { CopyMode } from '@/export/clipboard/copyGuide';
import { useEditor } from './store';

export const copyOpenGuide = (mode: CopyMode) => copyAndTell(useEditor.getState().guideId, mode);
