import { confirm } from '@/components/dialogs';

export const confirmStop = (title: string) =>
  confirm({
    title: `Stop syncing “${title}”?`,
    message:
      'Your copy here stays, and so does the one in the cloud for other computers. Changes stop travelling between them.',
    confirmText: 'Stop syncing',
  });

const confirmRemoval = (title: string, message: string) =>
  confirm({
    title: `Remove “${title}” from the cloud?`,
    message,
    confirmText: 'Remove from the cloud',
    danger: true,
  });

export const confirmStopAndRemove = (title: string) =>
  confirmRemoval(
    title,
    'The guide is removed from Dovra Cloud for every computer. Copies on other computers stay there, but are no longer synced. Your copy here stays too.',
  );

export const confirmDiscard = (title: string) =>
  confirmRemoval(
    title,
    'It isn’t on this computer. Removing it deletes it from Dovra Cloud for every computer, for good.',
  );

export const confirmRestore = (title: string, revision: number) =>
  confirm({
    title: `Go back to version ${revision} of “${title}”?`,
    message:
      'This guide on this computer becomes how it was in that version. A copy of how it is now is saved first, so you can bring it back from the guide’s history. It then syncs to your other computers as a new version.',
    confirmText: 'Restore this version',
  });
