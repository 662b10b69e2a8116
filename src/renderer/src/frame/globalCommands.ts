import type { Guide } from '@shared/records';
import { openReplace } from '@/components/replace/store';
import { libraryActions } from '@/lib/libraryActions';
import { goTo, routes } from '@/lib/routes';
import type { PaletteCommand } from '@/stores/commands';

/** The commands that work on every page, then one for each guide. */
export function globalCommands(
  guides: readonly Pick<Guide, 'id' | 'title'>[],
  showShortcuts: () => void,
): PaletteCommand[] {
  const newGuide = async () => {
    const guide = await libraryActions.newGuide(null);
    if (guide) goTo(routes.guide(guide.id, { new: '1' }));
  };
  const group = 'General';
  return [
    { id: 'new-guide', group, title: 'New guide', keywords: 'create', run: newGuide },
    {
      id: 'go-library',
      group,
      title: 'Go to all guides',
      keywords: 'library home',
      run: () => goTo(routes.library),
    },
    {
      id: 'shortcuts',
      group,
      title: 'Keyboard shortcuts',
      hint: '?',
      keywords: 'keys hotkeys help',
      run: showShortcuts,
    },
    {
      id: 'go-search',
      group,
      title: 'Search everything',
      hint: 'Ctrl+Shift+F',
      keywords: 'find text screenshot ocr',
      run: () => goTo(routes.search()),
    },
    {
      id: 'replace-all',
      group,
      title: 'Find and replace in all guides',
      keywords: 'rename change text wording product name',
      run: () => openReplace(),
    },
    {
      id: 'go-settings',
      group,
      title: 'Open settings',
      keywords: 'preferences hotkeys',
      run: () => goTo(routes.settings()),
    },
    ...guides.map(({ id, title }) => ({
      id: `open-${id}`,
      group: 'Open guide',
      title,
      run: () => goTo(routes.guide(id)),
    })),
  ];
}
