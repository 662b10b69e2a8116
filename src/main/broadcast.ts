import { BrowserWindow } from '@platform';
import type { ApiEvents } from '@shared/api';

type Payload<E extends keyof ApiEvents> = ApiEvents[E] extends undefined ? [] : [payload: ApiEvents[E]];

/** Sends one event to every open window, overlays and hidden ones too. */
export function broadcast<E extends keyof ApiEvents>(event: E, ...[payload]: Payload<E>): void {
  for (const window of BrowserWindow.getAllWindows()) window.webContents.send(event, payload);
}
