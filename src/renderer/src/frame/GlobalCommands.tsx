import type { GuideSummary } from '@shared/records';
import { useCallback, useEffect, useRef, useState } from 'react';
import { ShortcutsSheet } from '@/components/ShortcutsSheet';
import { isTyping } from '@/lib/isTyping';
import { recordReportError } from '@/lib/reportErrors';
import { goTo, routes } from '@/lib/routes';
import { useApiEvent } from '@/lib/useApiEvent';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { useRegisterCommands } from '@/stores/commands';
import { globalCommands } from './globalCommands';

/** The commands and keys of every page. */
export function GlobalCommands() {
  const [sheet, setSheet] = useState(false);
  const guides = useRef<GuideSummary[]>([]);

  const refresh = () => {
    api.guides
      .list({ sortBy: 'updatedAt', sortDir: 'desc' })
      .then((list) => {
        guides.current = list;
      })
      .catch((error) => recordReportError('Listing the guides', error));
  };
  useEffect(refresh, []);
  useApiEvent('library-changed', refresh);
  useRegisterCommands(
    'global',
    useCallback(() => globalCommands(guides.current, () => setSheet(true)), []),
  );

  useWindowEvent('keydown', (event) => {
    if ((event.ctrlKey || event.metaKey) && event.shiftKey && event.key.toLowerCase() === 'f') {
      event.preventDefault();
      goTo(routes.search());
    }
    if (event.key !== '?' || event.ctrlKey || event.metaKey) return;
    if (isTyping(event.target) || document.querySelector('[role="dialog"]')) return;
    event.preventDefault();
    setSheet(true);
  });

  return sheet && <ShortcutsSheet onClose={() => setSheet(false)} />;
}
