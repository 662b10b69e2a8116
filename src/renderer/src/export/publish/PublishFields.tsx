import type { PublishTarget } from '@shared/publish';
import { TriangleAlert } from 'lucide-react';
import { Choice } from '@/components/ui/Choice';
import { Notice } from '@/components/ui/Notice';
import { Radios } from '@/components/ui/Radios';
import { TextField } from '@/components/ui/TextField';
import { WebLink } from '@/components/ui/TextLink';
import { formatDate } from '@/lib/format';
import { saveSettings } from '@/lib/saveSettings';
import { useSettings } from '@/stores/settings';
import { Note, Switch } from '../options/rows';
import { ArticleAppearance } from './ArticleAppearance';
import { DestinationRow } from './DestinationRow';
import { FORMATS } from './labels';
import { Replacement } from './Replacement';
import type { PublishForm } from './usePublishForm';

function pictureNote({ textOnly, upload }: PublishForm): string {
  if (textOnly) return 'Text-only article. Screenshots stay in your guide; PDF and Word include them.';
  return upload === 'article'
    ? 'Screenshots are uploaded with blurs and redactions burned in.'
    : 'The file uses your document design, with blurs and redactions burned in.';
}

function NinjaUpload({ form }: { form: PublishForm }) {
  return (
    <>
      <div className="pick-panel option-layouts">
        <h4>Upload as</h4>
        <Choice
          label="Upload as"
          value={form.format}
          options={FORMATS}
          onChange={(format) => form.set({ format })}
        />
      </div>
      {form.textOnly && (
        <Notice tone="warning" icon={<TriangleAlert aria-hidden="true" />}>
          Articles go up as text: NinjaOne’s API can’t place screenshots in them. A PDF or Word file includes
          them.
        </Notice>
      )}
      {form.format === 'article' && (
        <ArticleAppearance
          value={form.articleStyle}
          onChange={(articleStyle) => {
            form.set({ articleStyle });
            saveSettings({ publish: { ninjaone: { articleStyle } } });
          }}
        />
      )}
    </>
  );
}

interface PublishFieldsProps {
  guideId: string;
  target: PublishTarget;
  form: PublishForm;
}

/** The options of a target that is ready. */
export function PublishFields({ guideId, target, form }: PublishFieldsProps) {
  const dateFormat = useSettings(({ settings }) => settings.general.dateFormat);
  const { previous, browsing, set } = form;
  const ninja = target === 'ninjaone';
  const record = previous && (
    <>
      “{previous.title}”, {formatDate(previous.at, dateFormat)}{' '}
      {previous.url && <WebLink href={previous.url}>Open</WebLink>}
    </>
  );
  return (
    <>
      {ninja && <NinjaUpload form={form} />}
      <TextField
        label={ninja ? 'Article name' : 'Page title'}
        value={form.title}
        onChange={(event) => set({ title: event.target.value })}
      />
      {record && !form.replacement && !browsing && (
        <Radios
          label="Published before"
          value={form.effectiveMode}
          options={[
            { value: 'update', label: 'Update that page', note: record },
            { value: 'new', label: 'Publish as a new page' },
          ]}
          onChange={(mode) => set({ besidePageId: mode === 'new' ? previous.id : null })}
        />
      )}
      {ninja && <Replacement guideId={guideId} form={form} />}
      {form.effectiveMode === 'new' && !browsing && (
        <DestinationRow target={target} parent={form.parent} onChange={(parent) => set({ parent })} />
      )}
      <div className="pick-panel">
        <Switch label="Step numbers" checked={form.numbering} onChange={(numbering) => set({ numbering })} />
        <Switch label="Introduction" checked={form.intro} onChange={(intro) => set({ intro })} />
      </div>
      <Note>{pictureNote(form)}</Note>
    </>
  );
}
