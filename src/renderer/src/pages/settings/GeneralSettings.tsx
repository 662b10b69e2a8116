import type { GeneralPreferences } from '@shared/settings';
import { CommitInput } from '@/components/CommitField';
import { Choice } from '@/components/ui/Choice';
import { formatDate } from '@/lib/format';
import { saveSettings } from '@/lib/saveSettings';
import { useSettings } from '@/stores/settings';
import { Card, PageHeader, Row } from './layout';
import { SelectField } from './SelectField';
import { ToggleRow } from './ToggleRow';

const THEMES = [
  { value: 'system', label: 'System' },
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' },
] as const;

const DATE_FORMATS = ['MM/DD/YYYY', 'DD/MM/YYYY', 'YYYY-MM-DD'];

const EXAMPLE_TIME = '2026-10-15T14:30';

const save = (general: Partial<GeneralPreferences>) => saveSettings({ general });

export function GeneralSettings() {
  const { general } = useSettings(({ settings }) => settings);
  const update = useSettings((store) => store.update);

  return (
    <>
      <PageHeader title="General" description="Appearance and everyday preferences." />
      <Card title="Appearance">
        <Row title="Theme" description="Light or dark, or follow your Windows setting.">
          <Choice
            label="Appearance"
            value={general.theme}
            options={THEMES}
            onChange={(theme) => save({ theme })}
          />
        </Row>
      </Card>
      <Card title="Writing">
        <Row
          title="Your name"
          description="Shown when you send guides for review or approve them, and in revision history. Empty: your Windows user name."
        >
          <CommitInput
            aria-label="Your name"
            placeholder="e.g. Maya Lindqvist"
            className="settings-box"
            value={general.userName}
            onCommit={(userName) => update({ general: { userName } })}
          />
        </Row>
        <Row
          title="Date format"
          description={`Used in the library and by [[Date]] in exports. Example: ${formatDate(EXAMPLE_TIME, general.dateFormat)}`}
        >
          <SelectField
            label="Date format"
            className="settings-box-narrow"
            value={general.dateFormat}
            options={DATE_FORMATS.map((format) => [format, format])}
            onChange={(dateFormat) => save({ dateFormat })}
          />
        </Row>
        <ToggleRow
          title="Check spelling"
          label="Spellchecker"
          description="Underlines misspelled words in titles and descriptions. Takes effect after restarting Dovra."
          checked={general.spellcheck}
          onChange={(spellcheck) => save({ spellcheck })}
        />
      </Card>
      <Card title="Desktop">
        <ToggleRow
          title="Icon in the notification area"
          description="Open Dovra or start a capture from the tray, next to the clock."
          checked={general.tray}
          // Without the icon nobody could reach an app that runs on without a window.
          onChange={(tray) => save(tray ? { tray } : { tray, closeToTray: false, startWithWindows: false })}
        />
        <ToggleRow
          title="Keep running when the window is closed"
          description="Closing the window leaves Dovra in the tray, so capture hotkeys keep working. Quit from the tray icon."
          disabled={!general.tray}
          checked={general.closeToTray}
          onChange={(closeToTray) => save({ closeToTray })}
        />
        <ToggleRow
          title="Start with Windows"
          description="Starts in the tray when you sign in to Windows, without opening the window (installed copies only)."
          disabled={!general.tray}
          checked={general.startWithWindows}
          onChange={(startWithWindows) => save({ startWithWindows })}
        />
      </Card>
    </>
  );
}
