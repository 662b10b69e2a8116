import type { LucideIcon } from 'lucide-react';
import { useEffect, useSyncExternalStore } from 'react';

type IconSet = Readonly<Record<string, LucideIcon>>;

let loaded: IconSet | null = null;
let loading: Promise<IconSet> | undefined;
const listeners = new Set<() => void>();

/** The icon set is large, so pages get it only once they show one of its icons by name. */
export function loadIcons(): Promise<IconSet> {
  loading ??= import('./iconSet').then(
    ({ iconSet }) => {
      loaded = iconSet;
      for (const listener of listeners) listener();
      return iconSet;
    },
    (error) => {
      loading = undefined;
      throw error;
    },
  );
  return loading;
}

function subscribe(listener: () => void) {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

const current = () => loaded;

/** The icon set, or null until it is loaded. */
export function useIcons(): IconSet | null {
  useEffect(() => {
    loadIcons().catch((error) => console.error('[renderer] Icons unavailable', error));
  }, []);
  return useSyncExternalStore(subscribe, current, current);
}
