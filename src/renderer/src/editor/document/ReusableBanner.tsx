import type { SharedUsage } from '@shared/sharedSteps';
import { useEffect, useEffectEvent, useState } from 'react';
import { recordReportError } from '@/lib/reportErrors';
import { goTo, routes } from '@/lib/routes';
import { useApiEvent } from '@/lib/useApiEvent';
import './guideBanner.css';

/** Tells which guides change with this set of reusable steps. */
export function ReusableBanner({ setId }: { setId: string }) {
  const [usage, setUsage] = useState<SharedUsage[] | null>(null);
  const load = useEffectEvent(() => {
    api.shared.usage(setId).then(setUsage, (error) => recordReportError('Loading the uses of a set', error));
  });
  useEffect(() => load(), []);
  useApiEvent('library-changed', () => load());

  return (
    <div role="note" aria-label="Reusable steps" className="guide-banner guide-banner-reusable">
      <div>
        <strong>Reusable steps. Changes here update every guide that uses them.</strong>
        {usage && <p>{usage.length > 0 ? <Uses usage={usage} /> : NOT_USED}</p>}
      </div>
    </div>
  );
}

const NOT_USED = 'Not used in any guide yet. In a guide, click + between steps and choose Reusable steps.';

function Uses({ usage }: { usage: readonly SharedUsage[] }) {
  return (
    <>
      Used in{' '}
      {usage.map(({ guideId, title, count }, place) => (
        <span key={guideId}>
          {place > 0 && ', '}
          <button type="button" onClick={() => goTo(routes.guide(guideId))}>
            {title}
          </button>
          {count > 1 && ` (${count}×)`}
        </span>
      ))}
    </>
  );
}
