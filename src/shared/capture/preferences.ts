import type { CursorType } from '../annotations';
import type { PhysicalRect } from '../geometry';
import type { SensitiveKind } from '../sensitive';
import type { CaptureArea } from '.';

export type CaptureTrigger = 'click' | 'click-with-key' | 'click-unless-key' | 'hotkey-only';
export type TriggerKey = 'Ctrl' | 'Alt' | 'Shift';

export interface ClickMarkerPreferences {
  enabled: boolean;
  shape: 'outline' | 'circle' | 'rect';
  color: string;
  borderColor: string;
  size: number;
}

/** Templates of automatic titles; [[element-name]] and [[text]] are filled in. */
export interface TitleTemplates {
  parsed: string;
  unparsed: string;
  typed: string;
  typedNoField: string;
  typedSecret: string;
}

export interface RedactPreferences {
  enabled: boolean;
  kinds: Record<SensitiveKind, boolean>;
  passwordFields: boolean;
}

/** In the order of the settings. */
export function enabledKinds(kinds: RedactPreferences['kinds']): SensitiveKind[] {
  return (Object.keys(kinds) as SensitiveKind[]).filter((kind) => kinds[kind]);
}

export interface CapturePreferences {
  trigger: CaptureTrigger;
  triggerKey: TriggerKey;
  captureRightClicks: boolean;
  captureOutsideClicks: boolean;
  /** 0 shows the instant the button went down. */
  delayMs: number;
  markClick: ClickMarkerPreferences;
  showCursor: { enabled: boolean; type: CursorType };
  hotkeyMarksCursor: boolean;
  simpleCaptureConfirm: boolean;
  autoTitles: TitleTemplates;
  captureTyping: boolean;
  /** Keep the program, window, address and control with each step. */
  recordContext: boolean;
  redact: RedactPreferences;
  lastArea: CaptureArea;
  lastRegion: PhysicalRect | null;
}

export const defaultCapturePreferences: CapturePreferences = {
  trigger: 'click',
  triggerKey: 'Ctrl',
  captureRightClicks: true,
  captureOutsideClicks: false,
  delayMs: 0,
  markClick: {
    enabled: true,
    shape: 'outline',
    color: 'rgba(255, 196, 0, 0.35)',
    borderColor: '#f59e0b',
    size: 40,
  },
  showCursor: { enabled: false, type: 'windows-pointer' },
  hotkeyMarksCursor: true,
  simpleCaptureConfirm: true,
  autoTitles: {
    parsed: 'Click "[[element-name]]"',
    unparsed: 'Click here',
    typed: 'Type "[[text]]" in "[[element-name]]"',
    typedNoField: 'Type "[[text]]"',
    typedSecret: 'Enter your password in "[[element-name]]"',
  },
  captureTyping: true,
  recordContext: true,
  redact: {
    enabled: true,
    kinds: { email: true, phone: true, card: true, ssn: true, secret: true, ip: false },
    passwordFields: true,
  },
  lastArea: 'screen',
  lastRegion: null,
};
