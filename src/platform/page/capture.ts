import type { Crossing } from './crossing';

interface CaptureOptions extends DisplayMediaStreamOptions {
  monitorTypeSurfaces?: 'include' | 'exclude';
}

/** Which screen or window a page records is the core's choice, not one the engine asks the person for. */
export function captureThroughCore(bridge: Crossing): void {
  const devices = navigator.mediaDevices;
  if (!devices) return;
  const capture = devices.getDisplayMedia.bind(devices);
  devices.getDisplayMedia = async (options: CaptureOptions = {}) => {
    const kind = await (bridge.other('askForCapture') as Promise<string | null>);
    if (!kind) throw new DOMException('Permission denied', 'NotAllowedError');
    try {
      return await capture({
        ...options,
        monitorTypeSurfaces: kind === 'screen' ? 'include' : 'exclude',
      } as CaptureOptions);
    } finally {
      bridge.other('captured');
    }
  };
}
