import { setTimeout } from 'node:timers/promises';
import type { NativeApi } from '@shared/api/native';
import { moduleOf, type NativeOutcome } from './loader';

const LONGEST_DELAY_MS = 10_000;
const ELEMENT_TIMEOUT_MS = 2_000;

async function timed<T>(operation: () => T | Promise<T>): Promise<{ result: T; ms: number }> {
  const start = performance.now();
  const result = await operation();
  return { result, ms: Math.round(performance.now() - start) };
}

/** Shows the person what the capture module sees on this computer. */
export function createNativeDiagnostics(load: () => NativeOutcome): NativeApi {
  return {
    status: async () => load().status,

    monitors: async () => moduleOf(load()).listMonitors(),

    async probe(delayMs) {
      const native = moduleOf(load());
      await setTimeout(Math.min(LONGEST_DELAY_MS, Math.max(0, delayMs)));
      const cursor = await native.cursorPosition();
      const window = await timed(() => native.windowFromPoint(cursor));
      const element = await timed(() => native.elementFromPoint(cursor, ELEMENT_TIMEOUT_MS));
      return {
        cursor,
        monitor: await native.monitorFromPoint(cursor),
        windowAtCursor: window.result ?? null,
        activeWindow: (await native.activeWindow()) ?? null,
        element: element.result ?? null,
        timings: { window: window.ms, element: element.ms },
      };
    },

    async captureMonitor(id) {
      const native = moduleOf(load());
      const monitor = (await native.listMonitors()).find((one) => one.id === id);
      if (!monitor) throw new Error(`Monitor not found: ${id}`);
      const { result, ms } = await timed(() => native.captureRect(monitor.bounds));
      const dataUrl = `data:image/png;base64,${Buffer.from(result.png).toString('base64')}`;
      return { width: result.width, height: result.height, dataUrl, ms };
    },
  };
}
