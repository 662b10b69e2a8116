import { randomBytes } from 'node:crypto';
import { CLOUD_TOKEN } from '@shared/cloud';
import { textOr } from '@shared/json';
import { pkceChallenge, SignInFailure, waitForCode } from '../net/signInListener';
import { CloudError } from './cloudError';
import type { CloudService } from './service';

const CANNOT_LISTEN = 'Dovra couldn’t listen for the sign-in to finish. Try again, or paste a token instead.';

const SENTENCES: Record<SignInFailure['reason'], string> = {
  timeout: 'Sign-in timed out. Choose Sign in again and finish within five minutes.',
  cancelled: 'Sign-in was cancelled.',
  refused: 'Sign-in was cancelled in the browser.',
  'no-code': 'The website didn’t send a sign-in code back. Try again.',
  'port-in-use': CANNOT_LISTEN,
  'cannot-listen': CANNOT_LISTEN,
};

export interface SignInUses {
  open: (address: string) => Promise<void>;
  /** The host name, which the sign-in page shows. */
  computer: string;
}

/** Signs in through the browser, with PKCE, and resolves to the account's token. */
export async function browserSignIn(
  service: CloudService,
  { open, computer }: SignInUses,
  signal: AbortSignal,
): Promise<string> {
  const page = service.url('/connect');
  const state = randomBytes(16).toString('base64url');
  const verifier = randomBytes(48).toString('base64url');
  const challenge = pkceChallenge(verifier);
  const code = await waitForCode({
    path: '/callback',
    state,
    successTitle: 'You’re connected to Dovra Cloud',
    timeoutMs: 300_000,
    signal,
    open: async (port) =>
      open(`${page}?${new URLSearchParams({ port: String(port), state, challenge, name: computer })}`),
  }).catch((error) => {
    throw new CloudError(
      error instanceof SignInFailure
        ? SENTENCES[error.reason]
        : 'Dovra couldn’t open your browser. Paste a token instead.',
    );
  });

  const { ok, json } = await service.call('/api/v1/connect/exchange', {
    method: 'POST',
    body: { code, verifier },
  });
  const token = textOr(json.token, '');
  if (ok && CLOUD_TOKEN.test(token)) return token;
  throw new CloudError(textOr(json.message, '') || 'Dovra Cloud didn’t finish the sign-in. Try again.');
}
