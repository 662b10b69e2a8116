import { useSettings } from '@/stores/settings';
import { Card } from '../layout';
import { ToggleRow } from '../ToggleRow';
import { saveCapture } from './saveCapture';
import { TemplateRow } from './TemplateRow';

export function TypingCard() {
  const captureTyping = useSettings(({ settings }) => settings.capture.captureTyping);
  return (
    <Card title="Typing">
      <ToggleRow
        title="Record typing as steps"
        description="Text you type into a field becomes a “Type …” step when you press Enter or Tab or click elsewhere. Dovra reads the field, never your keystrokes."
        checked={captureTyping}
        onChange={(on) => saveCapture({ captureTyping: on })}
      />
      {captureTyping && (
        <>
          <TemplateRow
            indent
            field="typed"
            title="Title for typing in a field"
            label="Step title for typing"
          />
          <TemplateRow
            indent
            field="typedNoField"
            title="Title when the field has no name"
            label="Step title for typing without a field name"
          />
          <TemplateRow
            indent
            field="typedSecret"
            title="Title for passwords"
            label="Step title for passwords"
            description="Password fields are never read; only this title is used."
          />
        </>
      )}
    </Card>
  );
}
