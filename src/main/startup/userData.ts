import { existsSync, renameSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** The user-data folder's name under the product's earlier name. */
const LEGACY_DATA_FOLDER = 'Vantorelle';

/** The user-data folder to use; a folder of the earlier name is moved to the current place. */
export function resolveUserData(current: string): string {
  const legacy = join(dirname(current), LEGACY_DATA_FOLDER);
  if (legacy.toLowerCase() === current.toLowerCase()) return current;
  if (existsSync(current) || !existsSync(legacy)) return current;
  try {
    renameSync(legacy, current);
    return current;
  } catch {
    return legacy;
  }
}
