import { SITE_HOME } from '@shared/site/manifest';
import { CircleCheck } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/components/ui/Button';
import { ProgressBar } from '@/components/ui/ProgressBar';
import { Spinner } from '@/components/ui/Spinner';
import { WebLink } from '@/components/ui/TextLink';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
import { withoutScheme } from '@/pages/settings/cloud/website';
import type { SiteRunState } from './useSiteRun';

export function RunStatus({ state }: { state: SiteRunState }) {
  switch (state.phase) {
    case 'idle':
      return null;
    case 'building': {
      const { done, total, title } = state;
      const text =
        done < total ? `Guide ${done + 1} of ${total}: ${title}` : 'Finishing the home page and search…';
      return <Progress text={text} share={done / Math.max(1, total)} />;
    }
    case 'uploading':
      return <Progress text="Uploading…" share={1} />;
    case 'saved':
      return (
        <Success text={`Website saved to ${state.index.slice(0, -SITE_HOME.length - 1)}`}>
          <Button onClick={() => attempt(() => api.export.open(state.index))}>Open</Button>
          <Button onClick={() => attempt(() => api.export.reveal(state.index))}>Show</Button>
        </Success>
      );
    case 'published': {
      const { url, uploaded, files } = state.result;
      const counts = `(${plural(uploaded, 'file')} uploaded of ${files})`;
      return (
        <Success text={`Published to ${withoutScheme(url)} ${counts}${state.isPrivate ? ' · private' : ''}`}>
          <WebLink href={url}>Open</WebLink>
        </Success>
      );
    }
  }
}

function Progress({ text, share }: { text: string; share: number }) {
  return (
    <div className="site-progress">
      <p role="status" className="site-line">
        <Spinner />
        <span>{text}</span>
      </p>
      <ProgressBar label="Export progress" value={share} />
    </div>
  );
}

function Success({ text, children }: { text: string; children: ReactNode }) {
  return (
    <div role="status" className="site-line site-success">
      <CircleCheck aria-hidden="true" size={16} />
      <p>{text}</p>
      {children}
    </div>
  );
}
