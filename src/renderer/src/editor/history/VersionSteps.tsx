import type { GuideVersionDetail } from '@shared/records';
import { flatten } from '@shared/steptree';
import { StepThumbnail } from '@/components/stepImage/StepThumbnail';

const INDENT = 20;

export function VersionSteps({ version: { steps } }: { version: GuideVersionDetail }) {
  const byId = new Map(steps.map((step) => [step.id, step]));
  return (
    <ol aria-label="Steps in this version" className="history-steps">
      {flatten(steps, (id) => byId.get(id)!.contentBlock).map(({ id, depth, number }) => {
        const { title, picture, contentBlock } = byId.get(id)!;
        const Title = contentBlock ? 'strong' : 'span';
        return (
          <li key={id} style={{ paddingLeft: depth * INDENT }}>
            <StepThumbnail picture={picture} className="history-thumbnail" />
            <span className="history-number">{number}</span>
            <Title className="history-title">{title || 'Untitled step'}</Title>
          </li>
        );
      })}
    </ol>
  );
}
