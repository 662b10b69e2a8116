import type { ExportFormat } from '@shared/export/options';
import { type OptionsProps, Section, Switch } from './rows';

type Flag = 'includeIntro' | 'coverPage' | 'toc' | 'numbering' | 'checkboxes';

/** A switch that names no formats is shown for all. */
const SWITCHES: [label: string, field: Flag, formats?: ExportFormat[]][] = [
  ['Guide introduction', 'includeIntro', ['pptx', 'html', 'demo', 'video', 'markdown', 'json']],
  ['Cover page', 'coverPage', ['html']],
  ['Table of contents', 'toc', ['html', 'markdown']],
  ['Agenda slide', 'toc', ['pptx']],
  ['Step numbers', 'numbering'],
  ['Completion checkboxes', 'checkboxes', ['html', 'markdown']],
];

export function ContentSection({ o, set }: OptionsProps) {
  return (
    <Section title="Content">
      {SWITCHES.filter(([, , formats]) => formats?.includes(o.format) ?? true).map(([label, field]) => (
        <Switch key={label} label={label} checked={o[field]} onChange={(on) => set({ [field]: on })} />
      ))}
    </Section>
  );
}
