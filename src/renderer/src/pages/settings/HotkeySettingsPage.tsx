import type { HotkeyName, HotkeyStatus } from '@shared/capture/hotkeys';
import { type KeyboardEvent, useEffect, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { inputClass } from '@/components/ui/inputClass';
import { acceleratorFromEvent, formatAccelerator } from '@/lib/hotkeyRecorder';
import { recordReportError } from '@/lib/reportErrors';
import { saveSettings } from '@/lib/saveSettings';
import { useSettings } from '@/stores/settings';
import { Card, PageHeader, Row } from './layout';
import './hotkeySettings.css';

const HOTKEYS: readonly { name: HotkeyName; title: string; description: string }[] = [
  {
    name: 'startStop',
    title: 'Start and finish capturing',
    description: 'Starts capturing into the open guide, or finishes the current capture.',
  },
  {
    name: 'pauseResume',
    title: 'Pause and resume',
    description: 'Temporarily stops clicks from taking screenshots.',
  },
  {
    name: 'captureNow',
    title: 'Capture a screenshot',
    description: 'Takes a step without clicking, e.g. to show a hover menu.',
  },
  {
    name: 'simpleCapture',
    title: 'Take a single screenshot',
    description: 'Adds one screenshot to the open guide.',
  },
];

export function HotkeySettingsPage() {
  const hotkeys = useSettings(({ settings }) => settings.hotkeys);
  const [status, setStatus] = useState<HotkeyStatus>();

  // The core registers all hotkeys anew before it answers a change.
  useEffect(() => {
    let newest = true;
    api.capture.hotkeyStatus().then(
      (answer) => newest && setStatus(answer),
      (error) => recordReportError('Hotkey status', error),
    );
    return () => {
      newest = false;
    };
  }, [hotkeys]);

  return (
    <>
      <PageHeader
        title="Hotkeys"
        description="These work everywhere in Windows while Dovra is running. Click a box and press the new combination; Escape cancels."
      />
      <Card title="Global hotkeys">
        {HOTKEYS.map(({ name, title, description }) => (
          <Row
            key={name}
            title={title}
            description={
              <>
                {description}
                {status?.[name] === 'failed' && (
                  <span role="alert" className="hotkey-failed">
                    This combination is taken by another app or isn’t valid. Choose another.
                  </span>
                )}
              </>
            }
          >
            <HotkeyBox
              label={`${title} hotkey`}
              hotkey={hotkeys[name]}
              onRecord={(accelerator) => saveSettings({ hotkeys: { [name]: accelerator } })}
            />
            <Button
              variant="ghost"
              aria-description={title}
              disabled={!hotkeys[name]}
              onClick={() => saveSettings({ hotkeys: { [name]: '' } })}
            >
              Clear
            </Button>
          </Row>
        ))}
      </Card>
      <p className="settings-note">
        In-app shortcuts (Ctrl+K, Ctrl+E…) are listed in the shortcuts sheet: press ? anywhere.
      </p>
    </>
  );
}

interface HotkeyBoxProps {
  label: string;
  hotkey: string;
  onRecord: (accelerator: string) => void;
}

/** Records the next combination while it has the focus. */
function HotkeyBox({ label, hotkey, onRecord }: HotkeyBoxProps) {
  const [recording, setRecording] = useState(false);

  // Before the keys of a hotkey in use come here, the core has to let them through.
  useEffect(() => {
    if (!recording) return;
    const tell = (on: boolean) =>
      api.capture.recordHotkey(on).catch((error) => recordReportError('Recording a hotkey', error));
    tell(true);
    return () => {
      tell(false);
    };
  }, [recording]);

  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    // No key does here what it does elsewhere, in the page or in the window.
    event.preventDefault();
    event.stopPropagation();
    const accelerator = acceleratorFromEvent(event.nativeEvent);
    if (event.key !== 'Escape' && !accelerator) return;
    event.currentTarget.blur();
    if (accelerator) onRecord(accelerator);
  };

  return (
    <input
      type="text"
      readOnly
      aria-label={label}
      className={`${inputClass} hotkey-box`}
      value={recording ? 'Press keys…' : formatAccelerator(hotkey) || 'None'}
      onFocus={() => setRecording(true)}
      onBlur={() => setRecording(false)}
      onKeyDown={press}
    />
  );
}
