import type { TitleTemplates } from '@shared/capture/preferences';
import { CommitInput } from '@/components/CommitField';
import { useSettings } from '@/stores/settings';
import { Row } from '../layout';

interface TemplateRowProps {
  field: keyof TitleTemplates;
  title: string;
  /** The box's name. */
  label: string;
  description?: string;
  indent?: boolean;
}

/** One template of automatic step titles. */
export function TemplateRow({ field, label, ...row }: TemplateRowProps) {
  const template = useSettings(({ settings }) => settings.capture.autoTitles[field]);
  const update = useSettings((store) => store.update);
  return (
    <Row {...row}>
      <CommitInput
        aria-label={label}
        className="settings-box-wide"
        value={template}
        onCommit={(text) => update({ capture: { autoTitles: { [field]: text } } })}
      />
    </Row>
  );
}
