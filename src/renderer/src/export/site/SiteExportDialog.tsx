import { defaultSiteOptions } from '@shared/site/siteScope';
import { Cloud, Folder, Globe } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Choice } from '@/components/ui/Choice';
import { Modal } from '@/components/ui/Modal';
import { useSettings } from '@/stores/settings';
import { useStayOpen } from '../useStayOpen';
import { GuideScope } from './GuideScope';
import { HostedBox } from './HostedBox';
import { RunStatus } from './RunStatus';
import { SiteFields } from './SiteFields';
import { useHostedAccount } from './useHostedAccount';
import { useScopeChoice } from './useScopeChoice';
import { useSiteRun } from './useSiteRun';
import './siteExportDialog.css';

const DESTINATIONS = [
  {
    value: 'cloud',
    label: (
      <>
        <Cloud aria-hidden="true" size={14} /> On Dovra Cloud
      </>
    ),
  },
  {
    value: 'folder',
    label: (
      <>
        <Folder aria-hidden="true" size={14} /> In a folder on this PC
      </>
    ),
  },
] as const;

const WORDING = {
  cloud: {
    intro:
      'A searchable help center on the web at your own address, hosted by Dovra. Publish again any time: only what changed is uploaded, and every version is kept so you can go back.',
    again: 'Publishing again updates the same site.',
    action: 'Publish to Dovra Cloud',
    Icon: Cloud,
  },
  folder: {
    intro:
      'A searchable help center: a home page, a page for each folder and guide, and click-through demos. Upload the folder to any web host (SharePoint, an intranet, GitHub Pages, Netlify) or open it from disk.',
    again: 'Exporting into the same folder again updates the site.',
    action: 'Export website',
    Icon: Globe,
  },
};

interface SiteExportDialogProps {
  /** The folder that is open in the library. */
  folderId: string | null;
  /** The ids of the ticked guides. */
  selected: string[];
  onClose: () => void;
}

/** Turns guides into a help-center website, in a folder or hosted. */
export function SiteExportDialog({ folderId, selected, onClose }: SiteExportDialogProps) {
  const [dest, setDest] = useState<'folder' | 'cloud'>('folder');
  const [site, setSite] = useState(() => {
    const saved = useSettings.getState().settings.site;
    return saved.name.trim() ? saved : { ...saved, name: defaultSiteOptions.name };
  });
  const toCloud = dest === 'cloud';
  const hosted = useHostedAccount(toCloud);
  const choice = useScopeChoice(folderId, selected, toCloud ? hosted.chosen : '');
  const { state, running, start, cancel } = useSiteRun(hosted);
  useStayOpen(running);
  const { intro, again, action, Icon } = WORDING[dest];
  const count = choice.included.length;
  const ready = !running && count > 0 && site.name.trim() !== '' && (!toCloud || hosted.ready);

  // The status stands in the footer, where it stays in sight however far the options are scrolled.
  const footer = (
    <>
      <RunStatus state={state} />
      <p className="site-note site-again">{again}</p>
      <Button key={String(running)} onClick={running ? cancel : onClose}>
        {running || state.phase === 'idle' ? 'Cancel' : 'Close'}
      </Button>
      <Button
        variant="primary"
        disabled={!ready}
        onClick={() => start(dest, { scope: choice.scope, site, count })}
      >
        <Icon aria-hidden="true" /> {action}
      </Button>
    </>
  );

  return (
    <Modal title="Export as a website" width={620} onClose={() => running || onClose()} footer={footer}>
      <div className="site-form">
        <p className="site-intro">{intro}</p>
        <div className="site-row">
          <span className="site-label">Put it</span>
          <Choice
            label="Where to put the website"
            value={dest}
            options={DESTINATIONS}
            disabled={running}
            onChange={setDest}
          />
        </div>
        <GuideScope choice={choice} hosted={toCloud} />
        {toCloud && <HostedBox hosted={hosted} onLeave={onClose} />}
        <SiteFields site={site} onChange={(patch) => setSite((now) => ({ ...now, ...patch }))} />
      </div>
    </Modal>
  );
}
