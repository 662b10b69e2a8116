import { Field } from '@/components/ui/Field';
import { Select } from '@/components/ui/Select';
import { TextArea } from '@/components/ui/TextArea';
import { TextField } from '@/components/ui/TextField';
import type { ReportDraft } from '@/stores/reportDraft';
import type { Report } from './useReport';

const CATEGORIES: ReportDraft['category'][] = ['capture', 'editing', 'export', 'publishing', 'sync', 'other'];

const FREQUENCIES: [ReportDraft['frequency'], string][] = [
  ['once', 'Once'],
  ['sometimes', 'Sometimes'],
  ['always', 'Every time'],
];

/** What the person tells in words. */
export function ReportTexts({ draft, edit }: Pick<Report, 'draft' | 'edit'>) {
  const text = (field: 'title' | 'description' | 'steps' | 'expected' | 'contact') => ({
    value: draft[field],
    onChange: (event: { target: { value: string } }) => edit({ [field]: event.target.value }),
  });
  return (
    <>
      <TextField
        label={
          <>
            Short title <span className="report-aside">(required)</span>
          </>
        }
        aria-label="Report title"
        required
        maxLength={200}
        placeholder="For example: the export window went blank"
        {...text('title')}
      />
      <div className="report-pair">
        <Field label="Area">
          {(control) => (
            <Select
              {...control}
              aria-label="Report area"
              value={draft.category}
              onChange={(event) => edit({ category: event.target.value as ReportDraft['category'] })}
            >
              {CATEGORIES.map((category) => (
                <option key={category}>{category}</option>
              ))}
            </Select>
          )}
        </Field>
        <Field label="How often?">
          {(control) => (
            <Select
              {...control}
              aria-label="Report frequency"
              value={draft.frequency}
              onChange={(event) => edit({ frequency: event.target.value as ReportDraft['frequency'] })}
            >
              {FREQUENCIES.map(([frequency, label]) => (
                <option key={frequency} value={frequency}>
                  {label}
                </option>
              ))}
            </Select>
          )}
        </Field>
      </div>
      <TextArea
        label={
          <>
            What went wrong? <span className="report-aside">(required)</span>
          </>
        }
        aria-label="What went wrong"
        required
        rows={4}
        maxLength={10_000}
        {...text('description')}
      />
      <TextArea
        label="Steps to reproduce"
        rows={3}
        maxLength={10_000}
        placeholder="1. Open… 2. Click…"
        {...text('steps')}
      />
      <TextArea
        label="What should have happened?"
        aria-label="Expected result"
        rows={3}
        maxLength={5000}
        {...text('expected')}
      />
      <TextField
        label={
          <>
            Contact email <span className="report-aside">(optional)</span>
          </>
        }
        aria-label="Contact email"
        type="email"
        maxLength={254}
        {...text('contact')}
      />
    </>
  );
}
