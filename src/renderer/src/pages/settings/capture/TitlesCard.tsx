import { Card } from '../layout';
import { TemplateRow } from './TemplateRow';

export function TitlesCard() {
  return (
    <Card
      title="Automatic step titles"
      description={
        <>
          Written for each new step. <code>[[element-name]]</code> is the button or field’s name;{' '}
          <code>[[text]]</code> is what was typed.
        </>
      }
    >
      <TemplateRow field="parsed" title="Recognized click" label="Step title for recognized clicks" />
      <TemplateRow
        field="unparsed"
        title="Unrecognized click"
        label="Step title otherwise"
        description="When the clicked element has no name."
      />
    </Card>
  );
}
