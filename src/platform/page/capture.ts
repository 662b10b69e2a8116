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
      const monitorTypeSurfaces = kind === 'screen' ? 'include' : 'exclude';
      const stream = await capture({ ...options, monitorTypeSurfaces } as CaptureOptions);
      for (const track of stream.getVideoTracks()) whenOver(track, () => bridge.other('captureEnded'));
      return stream;
    } finally {
      bridge.other('captured');
    }
  };
}

/** A track that the page stops itself does not say so. */
function whenOver(track: MediaStreamTrack, act: () => void): void {
  const stop = track.stop.bind(track);
  track.stop = () => {
    stop();
    act();
  };
  track.addEventListener('ended', act);
}
