import { expect, it } from 'vitest';
import { StandInServer } from '../../../test/support/standInServer';
import { type SignInWait, waitForCode } from './signInListener';

/** Waits while a browser visits these addresses in turn. */
async function signIn(visits: string[], options: Partial<SignInWait> = {}) {
  const titles: unknown[] = [];
  let browsing = Promise.resolve();
  let origin = '';
  const browse = async () => {
    for (const visit of visits) {
      const answer = await fetch(origin + visit);
      titles.push(/<title>(.*)<\/title>/.exec(await answer.text())?.[1] ?? answer.status);
    }
  };
  const outcome = await waitForCode({
    path: '/callback',
    state: 's',
    successTitle: 'Done',
    timeoutMs: 10_000,
    open(port) {
      origin = `http://127.0.0.1:${port}`;
      browsing = browse();
      return browsing;
    },
    ...options,
  }).catch((error) => error.reason ?? error.message);
  await browsing;
  if (origin) await expect(fetch(origin)).rejects.toThrow();
  return [outcome, ...titles];
}

it.each([
  [
    ['/favicon.ico', '/callback?state=x&code=evil', '/callback?state=s&code=good'],
    ['good', 404, 'Sign-in didn’t match', 'Done'],
  ],
  [['/callback?state=s&error=access_denied&code=c'], ['refused', 'Sign-in was cancelled']],
  [['/callback?state=s&code='], ['no-code', 'Sign-in didn’t finish']],
])('answers %j and stops listening', async (visits, expected) => {
  expect(await signIn(visits)).toEqual(expected);
});

it('ends on a time-out, a signal, a taken port or a browser that does not open', async () => {
  expect(await signIn([], { timeoutMs: 20 })).toEqual(['timeout']);
  expect(await signIn([], { signal: AbortSignal.timeout(20) })).toEqual(['cancelled']);
  expect(await signIn([], { open: () => Promise.reject(new Error('No browser')) })).toEqual(['No browser']);
  const other = await new StandInServer().start();
  expect(await signIn([], { port: Number(new URL(other.origin).port) })).toEqual(['port-in-use']);
  await other.close();
});

it('gives way to the next sign-in at its port', async () => {
  const other = await new StandInServer().start();
  const port = Number(new URL(other.origin).port);
  await other.close();
  let next: Promise<unknown> | undefined;
  const first = await signIn([], {
    port,
    open: async () => {
      next = signIn(['/callback?state=s&code=good'], { port });
    },
  });
  expect([first, await next]).toEqual([['cancelled'], ['good', 'Done']]);
});
