import type { Placeholder } from '@shared/records';
import { toast } from '@/components/dialogs';
import { PlaceholderEditor } from '@/components/PlaceholderEditor';
import { attempt } from '@/lib/actions';
import { useSettings } from '@/stores/settings';
import { Card, PageHeader } from './layout';
import './placeholderSettings.css';

const BUILT_IN: readonly (readonly [key: string, description: string])[] = [
  ['Guide_Title', 'The guide’s title'],
  ['Date', 'Export date'],
  ['Date_Time', 'Export date and time'],
  ['Step_Count', 'Number of steps'],
  ['Company', 'Brand kit: company name'],
  ['Doc_Number', 'Document info: document number'],
  ['Revision', 'Document info: revision'],
  ['Effective_Date', 'Document info: effective date'],
  ['Owner', 'Document info: owner'],
  ['Approver', 'Document info: approver'],
  ['Department', 'Document info: department'],
];

export function PlaceholderSettings() {
  const placeholders = useSettings(({ settings }) => settings.placeholders);
  const update = useSettings((store) => store.update);

  const save = (changed: Placeholder[]) =>
    attempt(async () => {
      await update({ placeholders: changed });
      toast('Placeholders saved');
    });

  return (
    <>
      <PageHeader
        title="Placeholders"
        description={
          <>
            Write <code>[[key]]</code> in titles, descriptions, callouts, headers and cover pages; the value
            is filled in when you export. A guide’s own placeholder with the same key wins (Guide settings in
            the editor).
          </>
        }
      />
      <Card title="Your placeholders" className="settings-card-bare">
        <PlaceholderEditor value={placeholders} onSave={save} />
      </Card>
      <Card title="Built in" description="Always available.">
        <dl className="built-in">
          {BUILT_IN.map(([key, description]) => (
            <div key={key}>
              <dt>
                <code>[[{key}]]</code>
              </dt>
              <dd>{description}</dd>
            </div>
          ))}
          <div>
            <dt>
              <code>[[Page]]</code> <code>[[Pages]]</code>
            </dt>
            <dd>Page number and page count, in PDF and Word headers and footers</dd>
          </div>
        </dl>
      </Card>
    </>
  );
}
