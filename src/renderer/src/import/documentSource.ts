import type { ClickLog } from '@shared/recording';

/** A file to make a guide of: one chosen in the core's dialog, or one whose content the page has. */
export type DocumentSource = ({ path: string } | { bytes: Uint8Array }) & {
  name: string;
  mime?: string;
  clicks?: ClickLog;
  /** It is the recorder's draft, which is discarded once the guide is made. */
  fromRecording?: boolean;
};
