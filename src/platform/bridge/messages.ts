/** The scope in which the bridge script of a page runs; page scripts cannot reach it. */
export const SCOPE = 'bridge';

/** Names of the two functions through which core and bridge script hand each other texts, within that scope. */
export const SEND_TO_CORE = 'sendToCore';
export const RECEIVE_FROM_CORE = 'receiveFromCore';

/** The function with which the core takes bytes and files that a message only mentions. */
export const TAKE_OUTGOING = 'takeOutgoing';

/** The function with which the core announces that it is about to leave the document, or that it no longer is. */
export const SET_LEAVING = 'setLeaving';

/** Pages fetch the bytes that the core sends from below this path of their own origin. */
export const PARTS_PATH = '/.bridge-parts/';

/** Larger texts than this travel like byte arrays. */
export const LONG_TEXT = 1 << 16;

/** A packed value as a message mentions it: short text directly, everything else by the number of its parcel. */
export interface Parcel {
  /** Null when the text is the parcel's first part. */
  text: string | null;
  parcel?: number;
  /** The length of each part. */
  sizes?: number[];
}

export interface UnloadAnswer {
  /** False when the person has only pressed the frame's close button: the core decides then what that does. */
  leaving: boolean;
  /** The page wants to stay. */
  refused: boolean;
}

export type ToCore =
  | { kind: 'invoke'; id: number; channel: string; args: Parcel }
  | { kind: 'send'; channel: string; args: Parcel }
  | { kind: 'path'; id: number; file: number }
  /** The page wants to capture the screen; answered with the kind of source that it gets. */
  | { kind: 'capture'; id: number }
  | { kind: 'captured' }
  | { kind: 'captureEnded' }
  /** The parts of a parcel have all been fetched. */
  | { kind: 'fetched'; parcel: number }
  /** The page asked for a window of its own. */
  | { kind: 'open'; url: string }
  /** The page wants to leave for another address. */
  | { kind: 'navigate'; url: string }
  /** The window is dragged by its page: null at the start, then how far it has come since. */
  | { kind: 'drag'; by: { x: number; y: number } | null }
  /** The engine asks whether the document may be left; the core answers. */
  | ({ kind: 'unload' } & UnloadAnswer);

export type ToPage =
  | { kind: 'answer'; id: number; value: Parcel }
  | { kind: 'failure'; id: number; message: string }
  | { kind: 'event'; channel: string; payload: Parcel };
