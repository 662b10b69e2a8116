import type { CaptureTrigger, TriggerKey } from '@shared/capture/preferences';
import { saveSettings } from '@/lib/saveSettings';
import { useSettings } from '@/stores/settings';
import { Card, NumberField, Row } from '../layout';
import { SelectField } from '../SelectField';
import { ToggleRow } from '../ToggleRow';
import { saveCapture } from './saveCapture';

const TRIGGERS: readonly (readonly [CaptureTrigger, string])[] = [
  ['click', 'Capture on every click'],
  ['click-with-key', 'Capture when clicking with a key held'],
  ['click-unless-key', 'Capture unless a key is held'],
  ['hotkey-only', 'Never on click (hotkey only)'],
];

const KEYS: readonly (readonly [TriggerKey, string])[] = [
  ['Ctrl', 'Ctrl'],
  ['Alt', 'Alt'],
  ['Shift', 'Shift'],
];

const KEY_MEANING: Partial<Record<CaptureTrigger, string>> = {
  'click-with-key': 'Hold this key while clicking to capture.',
  'click-unless-key': 'Hold this key to click without capturing.',
};

/** When a click takes a screenshot. */
export function TriggerCard() {
  const { capture, general } = useSettings(({ settings }) => settings);
  const keyMeaning = KEY_MEANING[capture.trigger];
  return (
    <Card title="When to capture">
      <Row title="Mode" description="Which mouse clicks take a screenshot while capturing.">
        <SelectField
          label="Capture mode"
          className="settings-box-wide"
          value={capture.trigger}
          options={TRIGGERS}
          onChange={(trigger) => saveCapture({ trigger })}
        />
      </Row>
      {keyMeaning && (
        <Row indent title="Key" description={keyMeaning}>
          <SelectField
            label="Capture key"
            className="settings-box-narrow"
            value={capture.triggerKey}
            options={KEYS}
            onChange={(triggerKey) => saveCapture({ triggerKey })}
          />
        </Row>
      )}
      <ToggleRow
        title="Capture right clicks"
        description="Right clicks become “Right-click …” steps."
        checked={capture.captureRightClicks}
        onChange={(captureRightClicks) => saveCapture({ captureRightClicks })}
      />
      <ToggleRow
        title="Capture outside clicks"
        description="When capturing a region, clicks outside it still capture the region."
        checked={capture.captureOutsideClicks}
        onChange={(captureOutsideClicks) => saveCapture({ captureOutsideClicks })}
      />
      <Row
        title="Screenshot delay"
        description="0 ms captures the instant the button goes down, before the app reacts. A delay captures what the click opens."
      >
        <NumberField
          label="Screenshot delay in milliseconds"
          value={capture.delayMs}
          min={0}
          max={5000}
          step={100}
          unit="ms"
          onChange={(delayMs) => saveCapture({ delayMs })}
        />
      </Row>
      <ToggleRow
        title="Compatibility mode"
        label="Compatibility capturing mode"
        description="Slower capture that also works in virtual machines, remote desktops and screen sharing."
        checked={general.compatibilityCapture}
        onChange={(compatibilityCapture) => saveSettings({ general: { compatibilityCapture } })}
      />
    </Card>
  );
}
