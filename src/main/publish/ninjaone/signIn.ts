import { NINJA_REDIRECT_PORT, NINJA_REDIRECT_URI, NINJA_SCOPES } from '@shared/publish/ninjaone';
import { pkceChallenge, SignInFailure, waitForCode } from '../../net/signInListener';
import { PublishError, type Transport } from '../http';
import { type NinjaSecret, randomToken } from './secret';
import { requestToken } from './tokens';

interface SignInOptions {
  /** The instance's origin. */
  host: string;
  clientId: string;
  clientSecret: string;
  fetch: Transport['fetch'];
  open(address: string): Promise<void>;
}

const TIMEOUT_MS = 300_000;

function ninjaAuthorizeUrl(
  host: string,
  options: { clientId: string; state: string; challenge: string },
): string {
  const query = new URLSearchParams({
    response_type: 'code',
    client_id: options.clientId,
    redirect_uri: NINJA_REDIRECT_URI,
    scope: `${NINJA_SCOPES} offline_access`,
    state: options.state,
    code_challenge: options.challenge,
    code_challenge_method: 'S256',
  });
  return `${host}/ws/oauth/authorize?${query}`;
}

function failureMessage({ reason, query }: SignInFailure): string {
  switch (reason) {
    case 'timeout':
      return 'Sign-in timed out. Try again, and finish signing in within five minutes.';
    case 'cancelled':
      return 'Sign-in was cancelled.';
    case 'port-in-use':
      return `Port ${NINJA_REDIRECT_PORT} on this PC is in use by another program, so sign-in can’t finish. Close it and try again.`;
    case 'no-code':
      return 'NinjaOne didn’t send a sign-in code back.';
    case 'refused':
      return query.get('error') === 'access_denied'
        ? 'Sign-in was cancelled in NinjaOne.'
        : `NinjaOne sign-in failed: ${query.get('error_description') || query.get('error')}`;
    default:
      return 'Dovra couldn’t listen for the sign-in to finish.';
  }
}

/** The authorization-code grant with PKCE, in the system's browser. */
export async function ninjaSignIn({
  host,
  clientId,
  clientSecret,
  fetch,
  open,
}: SignInOptions): Promise<NinjaSecret> {
  const state = randomToken(16);
  const verifier = randomToken(48);
  const code = await waitForCode({
    port: NINJA_REDIRECT_PORT,
    path: new URL(NINJA_REDIRECT_URI).pathname,
    state,
    successTitle: 'You’re signed in to NinjaOne',
    timeoutMs: TIMEOUT_MS,
    open: () => open(ninjaAuthorizeUrl(host, { clientId, state, challenge: pkceChallenge(verifier) })),
  }).catch((error) => {
    throw error instanceof SignInFailure ? new PublishError(failureMessage(error)) : error;
  });
  const form = {
    grant_type: 'authorization_code',
    code,
    redirect_uri: NINJA_REDIRECT_URI,
    client_id: clientId,
    code_verifier: verifier,
    client_secret: clientSecret,
  };
  const { refresh_token } = await requestToken(fetch, host, form, true);
  if (!refresh_token)
    throw new PublishError(
      'NinjaOne didn’t allow staying signed in. In the client app, turn on the Refresh token grant type, then sign in again.',
    );
  return { clientId, clientSecret, refreshToken: refresh_token };
}
