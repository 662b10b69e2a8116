import { useCallback, useEffect, useState } from 'react';
import { ShortcutsSheet } from '@/components/ShortcutsSheet';
import { isDialogOpen } from '@/components/ui/dialogStack';
import { isTyping } from '@/lib/isTyping';
import { goTo, routes } from '@/lib/routes';
import { shortcutKey } from '@/lib/shortcutKey';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { useCommands, useRegisterCommands } from '@/stores/commands';
import { allGuides, followAllGuides } from './allGuides';
import { globalCommands } from './globalCommands';

/** The commands and keys of every page. */
export function GlobalCommands() {
  const [sheet, setSheet] = useState(false);
  useEffect(followAllGuides, []);
  useRegisterCommands(
    'global',
    useCallback(() => globalCommands(allGuides(), () => setSheet(true)), []),
  );

  useWindowEvent('keydown', (event) => {
    if ((event.ctrlKey || event.metaKey) && event.shiftKey && shortcutKey(event) === 'f') {
      event.preventDefault();
      // The palette shows these keys, and would stay over the page that they open.
      useCommands.getState().setOpen(false);
      goTo(routes.search());
    }
    if (event.key !== '?' || event.ctrlKey || event.metaKey) return;
    if (isTyping(event.target) || isDialogOpen()) return;
    event.preventDefault();
    setSheet(true);
  });

  return sheet && <ShortcutsSheet onClose={() => setSheet(false)} />;
}
