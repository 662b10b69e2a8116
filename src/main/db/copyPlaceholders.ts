import { parseJson } from '@shared/json';
import type { Step } from '@shared/records';
import { guideSettings } from './rows';
import type { StepRepo } from './steps';

/**
 * Steps that come from another guide bring the values of its own placeholders that they use, unless one of that name has a
 * value here: what this guide says stays as it is. Answers whether there were any.
 */
export function copyPlaceholders(steps: StepRepo, originals: readonly Step[], guideId: string): boolean {
  const [from] = originals;
  if (!from) return false;
  const read = steps.db.prepare('SELECT settings FROM guides WHERE id = ?').pluck();
  const settingsOf = (id: string) => guideSettings(parseJson(read.get(id)));
  const settings = settingsOf(guideId);
  const here = [...steps.globalPlaceholders(), ...settings.placeholders];
  const known = new Set(here.map(({ key }) => key.toLowerCase()));
  const texts = originals.map((step) => [step.title, step.description, step.settings]);
  const used = JSON.stringify(texts).toLowerCase();
  const added = settingsOf(from.guideId).placeholders.filter(
    ({ key }) => !known.has(key.toLowerCase()) && used.includes(`[[${key.toLowerCase()}]]`),
  );
  if (added.length === 0) return false;
  const placeholders = [...settings.placeholders, ...added];
  steps.db
    .prepare('UPDATE guides SET settings = ? WHERE id = ?')
    .run(JSON.stringify({ ...settings, placeholders }), guideId);
  return true;
}
