import type { AppWindow } from '@platform';
import type { ServedApi } from '@shared/api';
import { unbuiltClass } from '../unbuilt';
import type { ClickHook } from './recordingHook';

type MainWindow = () => AppWindow | null;

export const ClickRecorder = unbuiltClass<object, [hook: ClickHook]>();

interface Recording {
  /** Whether a recording is being written now. */
  active(): boolean;
  api?: ServedApi['recording'];
}

export function createRecording(_window: MainWindow, _canStart: () => boolean, _clicks: object): Recording {
  return { active: () => false };
}
