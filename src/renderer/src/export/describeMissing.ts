import { cutText } from '@shared/json';

const MOST_NAMED = 3;
const MOST_LETTERS = 40;

/** What the person is told of screenshots that an export had to leave out. */
export function describeMissing(missing: readonly { number: string; title: string }[]): string {
  const named = missing.slice(0, MOST_NAMED).map(({ number, title }) => {
    const place = number ? `step ${number}` : 'a text section';
    return title ? `${place} “${cutText(title, MOST_LETTERS)}”` : place;
  });
  const more = missing.length > MOST_NAMED ? ` and ${missing.length - MOST_NAMED} more` : '';
  const what =
    missing.length === 1
      ? '1 screenshot couldn’t be found on this PC and was left out'
      : `${missing.length} screenshots couldn’t be found on this PC and were left out`;
  return (
    `${what} (${named.join(', ')}${more}). The file was deleted, moved or damaged: ` +
    'restore it from a backup (Settings → Backups), or take the picture again.'
  );
}
