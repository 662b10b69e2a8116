import { parseJson } from '@shared/json';
import type { Step } from '@shared/records';
import type { Db } from './database';
import { guideSettings } from './rows';

/**
 * Steps that come from another guide bring the values of its own placeholders that they use, unless this guide has one of
 * that name. Answers whether there were any.
 */
export function copyPlaceholders(db: Db, originals: readonly Step[], guideId: string): boolean {
  const [from] = originals;
  if (!from) return false;
  const read = db.prepare('SELECT settings FROM guides WHERE id = ?').pluck();
  const settingsOf = (id: string) => guideSettings(parseJson(read.get(id)));
  const settings = settingsOf(guideId);
  const known = new Set(settings.placeholders.map(({ key }) => key.toLowerCase()));
  const texts = originals.map((step) => [step.title, step.description, step.settings]);
  const used = JSON.stringify(texts).toLowerCase();
  const added = settingsOf(from.guideId).placeholders.filter(
    ({ key }) => !known.has(key.toLowerCase()) && used.includes(`[[${key.toLowerCase()}]]`),
  );
  if (added.length === 0) return false;
  const placeholders = [...settings.placeholders, ...added];
  db.prepare('UPDATE guides SET settings = ? WHERE id = ?').run(
    JSON.stringify({ ...settings, placeholders }),
    guideId,
  );
  return true;
}
