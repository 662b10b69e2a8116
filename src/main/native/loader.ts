import { existsSync, statSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { app, captureModule, type NativeModule } from '@platform';
import type { NativeStatus } from '@shared/capture/native';

const NATIVE_FILE = 'vantorelle-native.win32-x64-msvc.node';

export interface NativeOutcome {
  module: NativeModule | null;
  status: NativeStatus;
}

/** Where the add-on may be, in the order in which the places are tried. */
function nativeCandidates(): string[] {
  const chosen = process.env.VANTORELLE_NATIVE_PATH;
  const coreFolder = dirname(fileURLToPath(import.meta.url));
  const folders = [app.getPath('resources'), join(coreFolder, '..', '..'), process.cwd()];
  return [...(chosen ? [chosen] : []), ...folders.map((folder) => join(folder, 'native', NATIVE_FILE))];
}

const unavailable = (error: string, path: string | null = null): NativeOutcome => ({
  module: null,
  status: { available: false, path, error },
});

/** Loads the add-on from the first of the places that holds a file. */
export function loadAddOn(candidates: readonly string[]): NativeOutcome {
  const path = candidates.find((candidate) => existsSync(candidate) && statSync(candidate).isFile());
  if (!path)
    return unavailable(`${NATIVE_FILE} not found. Set VANTORELLE_NATIVE_PATH to where it was built.`);
  try {
    const module: NativeModule = createRequire(import.meta.url)(path);
    return { module, status: { available: true, path, error: null } };
  } catch (error) {
    return unavailable(error instanceof Error ? error.message : String(error), path);
  }
}

function load(): NativeOutcome {
  const offered = captureModule();
  if (offered) {
    return { module: offered.module, status: { available: true, path: offered.path, error: null } };
  }
  if (process.platform !== 'win32') return unavailable('Native capture is only available on Windows');
  return loadAddOn(nativeCandidates());
}

let outcome: NativeOutcome | null = null;

/** Never fails, and never tries again in the same run. */
export function loadNative(): NativeOutcome {
  outcome ??= load();
  return outcome;
}

export function moduleOf({ module, status }: NativeOutcome): NativeModule {
  if (!module) throw new Error(`Native capture module unavailable: ${status.error}`);
  return module;
}

export function requireNative(): NativeModule {
  return moduleOf(loadNative());
}
