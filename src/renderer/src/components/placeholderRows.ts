import type { Placeholder } from '@shared/records';

/** What stands between double brackets in a text. */
const KEY = /^[\w-]*$/;

/** Why these rows cannot be saved; null when they can. */
export function placeholderProblem(rows: readonly Placeholder[]): string | null {
  const keys = rows.map(({ key }) => key.trim());
  if (!keys.every((key) => KEY.test(key))) return 'Keys may only contain letters, numbers, - and _';
  const duplicate = keys.find((key, place) => key && keys.indexOf(key) < place);
  return duplicate ? `Duplicate key: ${duplicate}` : null;
}

/** The rows as they are saved: those without a key are left out. */
export function savedPlaceholders(rows: readonly Placeholder[]): Placeholder[] {
  return rows.map(({ key, value }) => ({ key: key.trim(), value })).filter(({ key }) => key);
}
