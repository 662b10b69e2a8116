import type { CaptureState } from '../capture';
import type { GuideMeState } from '../guideme';
import type { AppSettings } from '../settings';
import type { UpdateState } from '../updates';

/** What the core tells every window, with each event's payload. */
export interface ApiEvents {
  'settings-changed': AppSettings;
  'library-changed': undefined;
  'capture-state': CaptureState;
  'capture-finished': { guideId: string; failure: string | null };
  'guide-me-state': GuideMeState;
  /** A screenshot refresh stopped with something to review. */
  'refresh-ready': { guideId: string };
  /** Guide files wait in the queue. */
  'open-files': undefined;
  /** Something waits until a text is hidden that somebody asked to hide. */
  'hiding-text': undefined;
  'update-state': UpdateState;
  /** The tray asks for a new guide and its capture. */
  'tray-capture': undefined;
}

export type ApiEventName = keyof ApiEvents;

const listed: Record<ApiEventName, true> = {
  'settings-changed': true,
  'library-changed': true,
  'capture-state': true,
  'capture-finished': true,
  'guide-me-state': true,
  'refresh-ready': true,
  'open-files': true,
  'hiding-text': true,
  'update-state': true,
  'tray-capture': true,
};

export const apiEventNames = Object.keys(listed) as readonly ApiEventName[];
