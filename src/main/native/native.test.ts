import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { NativeModule } from '@platform';
import { afterAll, expect, it } from 'vitest';
import { createNativeDiagnostics } from './diagnostics';
import { loadAddOn, type NativeOutcome } from './loader';

const folder = mkdtempSync(join(tmpdir(), 'native-'));
afterAll(() => rmSync(folder, { recursive: true }));

it('loads the first file that exists and tries no other when it fails', () => {
  const missing = join(folder, 'missing.node');
  const broken = join(folder, 'broken.node');
  const good = join(folder, 'good.cjs');
  writeFileSync(broken, 'not an add-on');
  writeFileSync(good, 'exports.listMonitors = () => [];');

  expect(loadAddOn([missing, folder]).status).toMatchObject({ available: false, path: null });
  const failed = loadAddOn([missing, broken, good]);
  expect(failed).toMatchObject({ module: null, status: { available: false, path: broken } });
  expect(failed.status.error).toContain(broken);
  const loaded = loadAddOn([missing, good, broken]);
  expect(loaded.status).toEqual({ available: true, path: good, error: null });
  expect(loaded.module?.listMonitors()).toEqual([]);
});

it('tells why nothing can be seen without the module', async () => {
  const status = { available: false, path: null, error: 'No display' };
  const diagnostics = createNativeDiagnostics(() => ({ module: null, status }));
  await expect(diagnostics.status()).resolves.toBe(status);
  for (const ask of [diagnostics.monitors(), diagnostics.probe(60_000), diagnostics.captureMonitor('1')]) {
    await expect(ask).rejects.toThrow('Native capture module unavailable: No display');
  }
});

it('shows what is under the pointer and on a monitor', async () => {
  const cursor = { x: 5, y: 6 };
  const monitor = {
    id: 'A',
    isPrimary: true,
    scaleFactor: 1,
    dpi: 96,
    bounds: { x: 0, y: 0, width: 8, height: 8 },
  };
  const module: Partial<NativeModule> = {
    listMonitors: () => [monitor],
    monitorFromPoint: () => monitor,
    cursorPosition: () => cursor,
    windowFromPoint: () => null,
    activeWindow: () => null,
    elementFromPoint: async () => null,
    captureRect: async ({ width, height }) => ({ width, height, png: Uint8Array.of(1, 2, 3) }),
  };
  const outcome = { module, status: { available: true, path: null, error: null } } as NativeOutcome;
  const diagnostics = createNativeDiagnostics(() => outcome);
  await expect(diagnostics.probe(-5)).resolves.toMatchObject({ cursor, monitor, element: null });
  await expect(diagnostics.captureMonitor('A')).resolves.toMatchObject({
    width: 8,
    dataUrl: 'data:image/png;base64,AQID',
  });
  await expect(diagnostics.captureMonitor('B')).rejects.toThrow('Monitor not found: B');
});
