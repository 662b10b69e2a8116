import { CircleCheck } from 'lucide-react';
import { ProgressBar } from '@/components/ui/ProgressBar';
import { Spinner } from '@/components/ui/Spinner';
import { plural } from '@/lib/format';
import { type BatchGuide, type BatchProgress, type BatchResult, guideName } from './runBatch';

export function BatchRunning({
  guides,
  index,
  done,
  total,
  publishing,
}: BatchProgress & { guides: readonly BatchGuide[]; publishing: boolean }) {
  return (
    <div role="status" className="batch-status">
      <p>
        <Spinner />
        <span>
          {publishing ? 'Publishing' : 'Exporting'} {index + 1} of {guides.length}:{' '}
          {guideName(guides[index]!)}
        </span>
      </p>
      <ProgressBar label="Export progress" value={(index + (total > 0 ? done / total : 0)) / guides.length} />
    </div>
  );
}

export function BatchDone({ successes, problems, left, publishing }: BatchResult & { publishing: boolean }) {
  return (
    <div role="status" className="batch-status">
      <p>
        <CircleCheck aria-hidden="true" />
        <span>
          {publishing ? 'Published' : 'Exported'} {plural(successes, 'guide')}
          {left > 0 && `. Cancelled: ${plural(left, 'guide')} left out.`}
        </span>
      </p>
      {problems.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a long list scrolls, and holds nothing to focus
        <ul tabIndex={0}>
          {problems.map((line, place) => (
            <li key={place}>{line}</li>
          ))}
        </ul>
      )}
    </div>
  );
}
