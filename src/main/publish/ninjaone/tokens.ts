import { objectOrNull, parseJson } from '@shared/json';
import { NINJA_SCOPES, type NinjaSettings } from '@shared/publish/ninjaone';
import { PublishError, type Transport } from '../http';
import type { NinjaSecret } from './secret';

interface TokenAnswer {
  access_token?: string;
  refresh_token?: string;
  expires_in?: number | string;
  error?: string;
  error_description?: string;
}

function tokenMessage({ error, error_description }: TokenAnswer, status: number, signin: boolean): string {
  switch (error) {
    case 'invalid_client':
      return 'NinjaOne didn’t accept the Client ID and secret. Copy them again from the client app in NinjaOne.';
    case 'unauthorized_client':
      return signin
        ? 'This client app doesn’t allow signing in. In NinjaOne, edit the client app and turn on the Authorization code and Refresh token grant types.'
        : 'This client app doesn’t allow API access. In NinjaOne, edit the client app and turn on the Client credentials grant type.';
    case 'invalid_scope':
      return 'Give the client app the Monitoring and Management scopes in NinjaOne.';
    case 'invalid_grant':
      return signin
        ? 'Your NinjaOne sign-in has expired or was revoked. Sign in again in Settings → Integrations.'
        : 'NinjaOne refused the sign-in. Check the client app’s grant types.';
  }
  if (status === 404)
    return 'No NinjaOne sign-in service at this address. Check the instance address in setup.';
  const reason = error_description || error;
  return `NinjaOne sign-in failed${reason ? `: ${reason}` : ` (${status})`}`;
}

/** Empty fields of the form are left out. */
export async function requestToken(
  fetch: Transport['fetch'],
  host: string,
  form: Record<string, string>,
  signin: boolean,
): Promise<TokenAnswer & { access_token: string }> {
  const url = new URL(`${host}/ws/oauth/token`);
  const unreachable = (): never => {
    throw new PublishError(`Couldn’t reach ${url.host}. Check the instance address and your connection.`);
  };
  const { status, ok, text } = await fetch(url, {
    method: 'POST',
    // Every operation waits for it, and no Cancel ends it: the answer can hold the only valid refresh token.
    timeoutMs: 60_000,
    headers: { 'content-type': 'application/x-www-form-urlencoded', accept: 'application/json' },
    body: new URLSearchParams(Object.entries(form).filter(([, value]) => value)).toString(),
  }).catch(unreachable);
  const answer: TokenAnswer = objectOrNull(parseJson(await text().catch(unreachable))) ?? {};
  if (status >= 300 && status < 400) unreachable();
  const { access_token } = answer;
  if (!ok || !access_token) throw new PublishError(tokenMessage(answer, status, signin), status);
  return { ...answer, access_token };
}

/** A credential, the one instance that it goes to, and its access token. Shared by all operations. */
export class NinjaAccount {
  #token: { value: string; until: number } | null = null;
  #request: Promise<string> | null = null;

  constructor(
    private readonly fetch: Transport['fetch'],
    readonly host: string,
    readonly auth: NinjaSettings['auth'],
    public secret: NinjaSecret,
    /** Called when NinjaOne has rotated the refresh token. */
    private readonly saveSecret: (account: NinjaAccount) => void,
  ) {}

  /** Callers share a running request, since a refresh token works only once. */
  async accessToken(refused?: string): Promise<string> {
    const token = this.#token;
    if (token && token.value !== refused && Date.now() < token.until) return token.value;
    this.#request ??= this.#renew().finally(() => {
      this.#request = null;
    });
    return this.#request;
  }

  async #renew(): Promise<string> {
    this.#token = null;
    const { clientId, clientSecret, refreshToken = '' } = this.secret;
    const signin = this.auth === 'signin';
    if (signin && !refreshToken)
      throw new PublishError('Sign in to NinjaOne in Settings → Integrations first.');
    const client = { client_id: clientId, client_secret: clientSecret };
    const form: Record<string, string> = signin
      ? { grant_type: 'refresh_token', refresh_token: refreshToken, ...client }
      : { grant_type: 'client_credentials', ...client, scope: NINJA_SCOPES };
    const answer = await requestToken(this.fetch, this.host, form, signin);
    if (signin && answer.refresh_token && answer.refresh_token !== refreshToken) {
      this.secret = { ...this.secret, refreshToken: answer.refresh_token };
      this.saveSecret(this);
    }
    const lifetime = Math.max(Number(answer.expires_in) || 3600, 60);
    this.#token = { value: answer.access_token, until: Date.now() + (lifetime - 30) * 1000 };
    return answer.access_token;
  }
}
