import type { PageApi } from '@shared/api';
import { vi } from 'vitest';
import { type TestService, testService } from '../../src/main/service/testService';

type AnyCall = (...args: unknown[]) => unknown;

/** Runs a page's code on the operations of the real core over a fresh library. */
export function realCore(): TestService {
  const service = testService();
  const groups = service.api as unknown as Record<string, Record<string, AnyCall>>;
  const api = new Proxy({} as Record<string, unknown>, {
    get: (_, group: string) => (group === 'on' ? () => () => {} : asynchronous(groups[group]!)),
  });
  vi.stubGlobal('api', api as unknown as PageApi);
  // No view is drawn: what is looked for on the page is not there.
  vi.stubGlobal('document', { querySelector: () => null });
  vi.stubGlobal('requestAnimationFrame', () => 0);
  vi.stubGlobal('CSS', { escape: (text: string) => text });
  return service;
}

/** Arguments and answers are copies, and failures come as rejections, as they do over the bridge. */
function asynchronous(group: Record<string, AnyCall>): Record<string, AnyCall> {
  return new Proxy(group, {
    get:
      (_, name: string) =>
      async (...args: unknown[]) =>
        structuredClone(await group[name]!(...structuredClone(args))),
  });
}
