import {
  CLOUD_TOKEN,
  CLOUD_TOKEN_PREFIX,
  type CloudAccount,
  type CloudSite,
  cloudSiteName,
} from '@shared/cloud';
import { type JsonObject, objectsIn, textOr } from '@shared/json';
import { CloudError, unreadable } from './cloudError';
import type { CloudService } from './service';
import { browserSignIn, type SignInUses } from './signIn';
import { type CloudTransport, SECRET, type Secrets } from './transport';

const SITES = '/api/v1/sites';

function readSite(site: JsonObject): CloudSite {
  if (typeof site.name !== 'string') throw unreadable();
  return { ...site, name: site.name, url: textOr(site.url, ''), live: site.live === true };
}

function readAccount(answer: JsonObject): CloudAccount {
  if (!Array.isArray(answer.sites)) throw unreadable();
  return { ...answer, sites: objectsIn(answer.sites).map(readSite) };
}

export interface AccountUses extends SignInUses {
  secrets: Secrets;
  /** Another token was stored. */
  connected?: () => void;
}

export function accountOperations(service: CloudService, transport: CloudTransport, uses: AccountUses) {
  let signingIn: AbortController | undefined;

  /** Only a token that the service accepted is stored. */
  async function adopt(token: string): Promise<CloudAccount> {
    const account = readAccount(await service.send(token, SITES));
    uses.secrets.set(SECRET, token);
    uses.connected?.();
    return account;
  }

  return {
    status() {
      const token = uses.secrets.get(SECRET);
      return { connected: token !== null, hint: token ? `${token.slice(0, 10)}…` : '' };
    },
    async connect(text: string) {
      const token = textOr(text, '').trim();
      if (CLOUD_TOKEN.test(token)) return adopt(token);
      throw new CloudError(
        `That doesn’t look like a Dovra Cloud token. Tokens start with ${CLOUD_TOKEN_PREFIX}. Copy it from Help centers on the website.`,
      );
    },
    async signIn() {
      signingIn?.abort();
      signingIn = new AbortController();
      return adopt(await browserSignIn(service, uses, signingIn.signal));
    },
    cancelSignIn: () => signingIn?.abort(),
    disconnect: () => uses.secrets.set(SECRET, null),
    account: async () => readAccount(await transport.request(SITES)),
    async createSite(text: string) {
      const name = cloudSiteName(textOr(text, ''));
      if (!name)
        throw new CloudError(
          'Use 3 to 40 letters, numbers and single hyphens. A name can’t start or end with a hyphen.',
        );
      return readSite(await transport.request(SITES, { method: 'POST', body: { name } }));
    },
  };
}
