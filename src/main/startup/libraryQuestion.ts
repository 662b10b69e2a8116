import { dialog } from '@platform';
import type { LibraryProblem } from '../db/check';
import type { RecoveryAnswer } from '../library/recovery';

const ANSWERS: RecoveryAnswer[] = ['restore', 'fresh', 'quit'];

const LABELS: Record<RecoveryAnswer, string> = {
  restore: 'Restore my newest backup',
  fresh: 'Start a new library',
  quit: 'Quit',
};

/** What to do with a library that cannot be opened. */
export async function askAboutLibrary(
  { kind, message }: LibraryProblem,
  backup: string | null,
): Promise<RecoveryAnswer> {
  console.error(`[startup] ${kind}: ${message}`);
  const possible = ANSWERS.filter(
    (answer) => answer === 'quit' || (kind !== 'newer' && (answer !== 'restore' || backup)),
  );
  const given = ANSWERS.find((answer) => answer === process.env.VANTORELLE_RECOVERY);
  if (given) return possible.includes(given) ? given : possible[0]!;

  const details =
    kind === 'newer'
      ? [message, 'Nothing was changed.']
      : [
          message,
          'Nothing is deleted: the damaged file is kept next to your library.',
          backup ? `Your newest backup is ${backup}.` : 'No backup was found.',
        ];
  const chosen = await dialog.showMessageBox(null, {
    type: 'error',
    title: 'Dovra',
    message: kind === 'newer' ? 'This library was made by a newer Dovra' : 'Your library file is damaged',
    detail: details.join('\n\n'),
    buttons: possible.map((answer) => LABELS[answer]),
  });
  return possible[chosen] ?? 'quit';
}
