import { type CloudAccount, type CloudSite, cloudSiteName } from '@shared/cloud';
import { useCallback, useEffect, useRef, useState } from 'react';
import { errorMessage } from '@/lib/errorMessage';
import { useSettings } from '@/stores/settings';

interface CloudState {
  connected: boolean;
  account?: CloudAccount;
  error?: string;
}

async function readCloud(): Promise<CloudState> {
  try {
    if (!(await api.cloud.status()).connected) return { connected: false };
    return { connected: true, account: await api.cloud.account() };
  } catch (error) {
    return { connected: true, error: errorMessage(error) };
  }
}

/** The account's help centers and the choice among them, loaded whenever `wanted` turns true. */
export function useHostedAccount(wanted: boolean) {
  /** Null while loading. */
  const [cloud, setCloud] = useState<CloudState | null>(null);
  /** Empty: create a new one, called `newName`. */
  const [chosen, setChosen] = useState('');
  const [newName, setNewName] = useState('');
  const latest = useRef(0);

  const reload = useCallback(async () => {
    const request = ++latest.current;
    const state = await readCloud();
    if (request !== latest.current) return;
    const names = state.account?.sites.map(({ name }) => name) ?? [];
    const last = useSettings.getState().settings.publish.cloud.site;
    setCloud(state);
    setChosen(names.includes(last) ? last : (names[0] ?? ''));
  }, []);

  useEffect(() => {
    if (!wanted) return;
    setCloud(null);
    void reload();
  }, [wanted, reload]);

  /** The chosen help center. A new one is chosen at once, so that the run after a failed one does not create it again. */
  async function ensureSite(): Promise<CloudSite> {
    if (site) return site;
    const created = await api.cloud.createSite(newName);
    setCloud((now) => ({ connected: true, account: { sites: [...(now?.account?.sites ?? []), created] } }));
    setChosen(created.name);
    setNewName('');
    return created;
  }

  const site = cloud?.account?.sites.find(({ name }) => name === chosen);
  const ready = Boolean(cloud?.account && (site || cloudSiteName(newName)));
  return { cloud, chosen, setChosen, site, newName, setNewName, ready, reload, ensureSite };
}

export type HostedAccount = ReturnType<typeof useHostedAccount>;
