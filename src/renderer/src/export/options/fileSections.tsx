import { type OptionsProps, Section, SelectField, Switch } from './rows';

const CALLOUT_STYLES = [
  ['github', 'GitHub alerts'],
  ['plain', 'Plain blockquotes'],
] as const;

export function MarkdownSection({ o, set }: OptionsProps) {
  return (
    <Section title="Markdown">
      <SelectField
        label="Callout style"
        name="Markdown callout style"
        value={o.markdownCallouts ?? 'github'}
        choices={CALLOUT_STYLES}
        onChange={(markdownCallouts) => set({ markdownCallouts })}
      />
      <Switch
        label="Embed images in the file"
        hint="One self-contained .md file (larger, not supported everywhere)"
        checked={o.embedImages}
        onChange={(embedImages) => set({ embedImages })}
      />
    </Section>
  );
}

export function PackagingSection({ o, set }: OptionsProps) {
  return (
    <Section title="Packaging">
      <Switch
        label="Save images as ZIP"
        checked={o.imageArchive ?? false}
        onChange={(imageArchive) => set({ imageArchive })}
      />
    </Section>
  );
}
