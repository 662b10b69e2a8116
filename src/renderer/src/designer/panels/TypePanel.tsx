import type { TemplateBody } from '@shared/export/template';
import { Captioned, Color, Group, LookEditor, optionsOf, Row } from '../controls';

const STYLES = optionsOf({
  title: 'Document title',
  heading: 'Section headings',
  stepTitle: 'Step titles',
  text: 'Body text',
});

export interface BodyProps {
  body: TemplateBody;
  set: (patch: Partial<TemplateBody>) => void;
}

export function TypePanel({ body, set }: BodyProps) {
  return (
    <>
      <Group title="Colors">
        <Row label="Accent">
          <Color label="Accent color" value={body.accent} onChange={(accent) => set({ accent })} />
        </Row>
      </Group>
      <Group title="Text styles">
        {STYLES.map(({ value: style, label }) => (
          <Captioned key={style} caption={label}>
            <LookEditor label={label} look={body[style]} onChange={(look) => set({ [style]: look })} />
          </Captioned>
        ))}
      </Group>
    </>
  );
}
