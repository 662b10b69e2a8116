import { SENSITIVE_KINDS } from '@shared/sensitive';
import { Checkbox } from '@/components/ui/Checkbox';
import { saveSettings } from '@/lib/saveSettings';
import { useSettings } from '@/stores/settings';
import { Card, PageHeader } from './layout';
import { ToggleRow } from './ToggleRow';
import './privacySettings.css';

export function PrivacySettings() {
  const { redact, recordContext } = useSettings(({ settings }) => settings.capture);
  const chosen = SENSITIVE_KINDS.filter(({ kind }) => redact.kinds[kind]).length;

  return (
    <>
      <PageHeader
        title="Privacy"
        description="Protect what ends up in screenshots and step details. Everything here runs on this PC."
      />
      <Card title="Automatic blurring" label="Privacy">
        <ToggleRow
          title="Blur sensitive info automatically"
          description="New screenshots are read with Windows’ built-in text recognition, and while you record the text of the window you are working in is checked too. Matches are blurred; the text itself is never saved. You can remove or add blurs on any step."
          checked={redact.enabled}
          onChange={(enabled) => saveSettings({ capture: { redact: { enabled } } })}
        />
        {redact.enabled && (
          <fieldset className="settings-row sensitive-kinds">
            <legend>
              Look for ({chosen} of {SENSITIVE_KINDS.length}):
            </legend>
            {SENSITIVE_KINDS.map(({ kind, label, example }) => (
              <Checkbox
                key={kind}
                checked={redact.kinds[kind]}
                onChange={(on) =>
                  saveSettings({ capture: { redact: { kinds: { ...redact.kinds, [kind]: on } } } })
                }
              >
                {label}
                <span className="sensitive-example">{example}</span>
              </Checkbox>
            ))}
          </fieldset>
        )}
        <ToggleRow
          title="Blur password fields"
          description="Covers password boxes you click or type into, even when they only show dots."
          checked={redact.passwordFields}
          onChange={(passwordFields) => saveSettings({ capture: { redact: { passwordFields } } })}
        />
      </Card>
      <Card title="Step details">
        <ToggleRow
          title="Remember app and page address"
          description="Shows which app (and in browsers, which page) each step happened in. Used by Guide Me and the AI step writer."
          checked={recordContext}
          onChange={(on) => saveSettings({ capture: { recordContext: on } })}
        />
      </Card>
      <p className="settings-note">
        Exports always flatten blurs into the image pixels, so the original never ships underneath. AI
        features only see screenshots with blurs burned in, and only when “Send screenshots” is on in AI
        settings.
      </p>
    </>
  );
}
