import { TOOLS } from '@shared/annotations/tools';
import type { HotkeyPreferences } from '@shared/capture/hotkeys';
import { Fragment } from 'react';
import { useSettings } from '@/stores/settings';
import { KeyCap } from './ui/KeyCap';
import { Modal } from './ui/Modal';
import './shortcutsSheet.css';

type Row = [label: string, keys: string];

/** A hotkey as it is stored, such as "CommandOrControl+Alt+R", as the keys to press. */
function pretty(accelerator: string): string {
  return accelerator.replaceAll('CommandOrControl', 'Ctrl').replaceAll('+', ' + ');
}

function sections(hotkeys: HotkeyPreferences): [title: string, rows: Row[]][] {
  const capturing: Row[] = [
    ['Start or finish capture', hotkeys.startStop],
    ['Pause or resume', hotkeys.pauseResume],
    ['Capture now', hotkeys.captureNow],
    ['One screenshot', hotkeys.simpleCapture],
  ];
  return [
    [
      'Anywhere',
      [
        ['Every command', 'Ctrl + K'],
        ['Search everything', 'Ctrl + Shift + F'],
        ['Keyboard shortcuts', '?'],
      ],
    ],
    [
      'Capturing (works in any app)',
      capturing.filter(([, hotkey]) => hotkey).map(([label, hotkey]) => [label, pretty(hotkey)]),
    ],
    [
      'Guide editor',
      [
        ['Undo / redo', 'Ctrl + Z / Ctrl + Y'],
        ['Paste image as a step', 'Ctrl + V'],
        ['Duplicate step', 'Ctrl + D'],
        ['Delete step', 'Del'],
        ['Move step up / down', 'Alt + ↑ / Alt + ↓'],
        ['Make substep / move out', 'Tab / Shift + Tab'],
        ['Edit screenshot', 'E'],
        ['Export', 'Ctrl + E'],
        ['Find and replace', 'Ctrl + H'],
        ['Copy guide with screenshots', 'Ctrl + Shift + C'],
      ],
    ],
    [
      'Screenshot editor',
      [
        ...TOOLS.map(({ label, key }): Row => [label, key]),
        ['Copy / paste annotations', 'Ctrl + C / Ctrl + V'],
        ['Previous / next screenshot', 'Page Up / Page Down'],
        ['Pan', 'Space + drag'],
        ['Zoom', 'Ctrl + wheel'],
      ],
    ],
  ];
}

/** One shortcut as a row of key caps. */
function Keys({ keys }: { keys: string }) {
  return (
    <span className="keys">
      {keys.split(' + ').map((key) => (
        <KeyCap key={key}>{key}</KeyCap>
      ))}
    </span>
  );
}

export function ShortcutsSheet({ onClose }: { onClose: () => void }) {
  const hotkeys = useSettings(({ settings }) => settings.hotkeys);
  return (
    <Modal title="Keyboard shortcuts" width={760} onClose={onClose}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the sheet scrolls, and holds nothing else to focus */}
      <div className="shortcuts" tabIndex={0}>
        {sections(hotkeys).map(([title, rows]) => (
          <section key={title} aria-label={title}>
            <h3>{title}</h3>
            {rows.map(([label, keys]) => (
              <div key={label} className="shortcuts-row">
                <span>{label}</span>
                <span className="shortcuts-keys">
                  {keys.split(' / ').map((alternative, place) => (
                    <Fragment key={alternative}>
                      {place > 0 && '/'}
                      <Keys keys={alternative} />
                    </Fragment>
                  ))}
                </span>
              </div>
            ))}
          </section>
        ))}
      </div>
    </Modal>
  );
}
