import type { CloudPublishResult } from '@shared/cloud';
import { type SiteOptions, type SiteScope, withSavedScope } from '@shared/site/siteScope';
import { useEffect, useRef, useState } from 'react';
import { confirm, toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
import { useSettings } from '@/stores/settings';
import { ExportCancelled } from '../cancelled';
import { sendJob } from '../sendJob';
import { buildSite, type SiteBuildInput } from './buildSite';
import { toSavedScope } from './rememberedScope';
import type { HostedAccount } from './useHostedAccount';

export type SiteRunState =
  | { phase: 'idle' }
  | { phase: 'building'; done: number; total: number; title: string }
  | { phase: 'uploading' }
  | { phase: 'saved'; index: string }
  | { phase: 'published'; result: CloudPublishResult; isPrivate: boolean };

/** A run keeps what it started with, whatever is edited meanwhile. */
interface SiteRequest {
  scope: SiteScope;
  site: SiteOptions;
  count: number;
}

const currentSettings = () => useSettings.getState().settings;

async function mayRemove(pages: number): Promise<boolean> {
  const sure = await confirm({
    title: 'Remove guides from the website?',
    message: `This removes ${plural(pages, 'guide')} from the website: only the guides that you choose stay on it. To keep them all, cancel and choose the others too.`,
    confirmText: 'Remove',
    danger: true,
  });
  return sure !== null;
}

export function useSiteRun(hosted: HostedAccount) {
  const [state, setState] = useState<SiteRunState>({ phase: 'idle' });
  const update = useSettings((store) => store.update);
  const controller = useRef<AbortController>(null);
  useEffect(() => () => controller.current?.abort(), []);

  const showProgress = (done: number, total: number, title: string) =>
    setState({ phase: 'building', done, total, title });
  const build = ({ scope, site }: SiteRequest, to: Pick<SiteBuildInput, 'dir' | 'published' | 'signal'>) =>
    buildSite({ scope, site, settings: currentSettings(), ...to, mayRemove, onProgress: showProgress });

  async function runFolder(request: SiteRequest, signal: AbortSignal): Promise<void> {
    const dir = await api.export.chooseFolder();
    if (!dir) return;
    await update({ site: request.site });
    showProgress(0, request.count, '');
    setState({ phase: 'saved', index: await build(request, { dir, signal }) });
    toast(`Website ready: ${plural(request.count, 'guide')}`);
  }

  async function runCloud(request: SiteRequest, signal: AbortSignal): Promise<void> {
    showProgress(0, request.count, '');
    const target = await hosted.ensureSite();
    const published = currentSettings().publish.cloud.scopes.find(({ site }) => site === target.name);
    const index = await build(request, { dir: null, published, signal });
    setState({ phase: 'uploading' });
    const result = await sendJob(api.cloud.publish, { site: target.name, index }, signal);
    const scopes = withSavedScope(
      currentSettings().publish.cloud.scopes,
      toSavedScope(target.name, request.scope),
    );
    await update({ site: request.site, publish: { cloud: { site: target.name, scopes } } });
    hosted.setChosen(target.name);
    hosted.setNewName('');
    setState({ phase: 'published', result, isPrivate: target.private === true });
    void hosted.reload();
    toast(`Published ${plural(request.count, 'guide')}`);
  }

  async function start(destination: 'folder' | 'cloud', request: SiteRequest): Promise<void> {
    if (controller.current) return;
    controller.current = new AbortController();
    const run = (destination === 'cloud' ? runCloud : runFolder)(request, controller.current.signal);
    await attempt(() =>
      run.catch((error) => {
        setState({ phase: 'idle' });
        if (!(error instanceof ExportCancelled)) throw error;
      }),
    );
    controller.current = null;
  }

  const running = state.phase === 'building' || state.phase === 'uploading';
  return { state, running, start, cancel: () => controller.current?.abort() };
}
