import { writeSync } from 'node:fs';
import { openDatabase } from './database';
import { GuideRepo } from './guides';

/** Copies a guide again and again until the process is killed, and tells the id of each finished copy. */
export function copyUntilKilled(file: string, guideId: string): never {
  const guides = new GuideRepo(openDatabase(file));
  for (;;) writeSync(1, `${guides.duplicate(guideId).id}\n`);
}
