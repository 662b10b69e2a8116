// Which screen or window a page records is the core's choice, not one the engine asks the person for. The engine
// grants every request, so only the bridge's scope keeps its function: a page could trick a wrapper in its own.
import type { Crossing } from './crossing';

interface CaptureOptions extends DisplayMediaStreamOptions {
  monitorTypeSurfaces?: 'include' | 'exclude';
}

type Failure = { name: string; message: string } | null;

/** In the bridge's scope. The tracks cross to the page in events of the type `delivery`. */
export async function captureForPage(
  options: CaptureOptions,
  delivery: string,
  core: { ask(): Promise<unknown>; captured(): void; captureEnded(): void },
): Promise<Failure> {
  const kind = await core.ask();
  if (!kind) return { name: 'NotAllowedError', message: 'Permission denied' };
  try {
    const monitorTypeSurfaces = kind === 'screen' ? 'include' : 'exclude';
    const stream = await navigator.mediaDevices.getDisplayMedia({
      ...options,
      monitorTypeSurfaces,
    } as CaptureOptions);
    for (const track of stream.getTracks()) dispatchEvent(new MediaStreamTrackEvent(delivery, { track }));
    return null;
  } catch (error) {
    core.captureEnded();
    const { name, message } = error as Error;
    return { name, message };
  } finally {
    core.captured();
  }
}

/** In the page's scope. */
export function captureThroughCore(bridge: Crossing): void {
  if (!navigator.mediaDevices) return;
  MediaDevices.prototype.getDisplayMedia = async (options = {}) => {
    const stream = new MediaStream();
    const delivery = crypto.randomUUID();
    const take = (event: Event) => stream.addTrack((event as MediaStreamTrackEvent).track);
    addEventListener(delivery, take);
    try {
      const failure = await (bridge.other('capture', options, delivery) as Promise<Failure>);
      if (failure) throw new DOMException(failure.message, failure.name);
    } finally {
      removeEventListener(delivery, take);
    }
    for (const track of stream.getVideoTracks()) whenOver(track, () => bridge.other('captureEnded'));
    return stream;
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
