import {
  NINJA_SAMPLE_HOST,
  type NinjaConnectRequest,
  type NinjaSettings,
  ninjaHost,
} from '@shared/publish/ninjaone';
import type { PublishUses } from '..';
import type { PublishClient } from '../clients/client';
import { PublishError, type Transport } from '../http';
import { secretKey } from '../secretKey';
import { ninjaPublisher } from './client';
import type { NinjaContext } from './context';
import { DirectoryStore } from './directoryStore';
import { type NinjaSecret, parseNinjaSecret } from './secret';
import { ninjaSignIn } from './signIn';
import { NinjaAccount } from './tokens';

const KEY = secretKey('ninjaone');

/** The core's one NinjaOne connection, with everything that it keeps in memory for the run. */
export class NinjaConnection {
  #account: NinjaAccount | null = null;
  readonly #directory: DirectoryStore;
  readonly #organizationLoads: NinjaContext['organizationLoads'] = new Map();
  readonly #documentSelections: NinjaContext['documentSelections'] = new Map();

  constructor(
    private readonly uses: PublishUses,
    private readonly transport: Transport,
  ) {
    this.#directory = new DirectoryStore(uses.ninjaDirectory, uses.secrets);
  }

  storedSecret(): NinjaSecret | null {
    return parseNinjaSecret(this.uses.secrets.get(KEY));
  }

  client(signal?: AbortSignal): PublishClient {
    return ninjaPublisher({ ...this.context(), signal });
  }

  /** An operation that outlasts its connection goes on with what it read, but stores nothing. */
  context(account = this.#currentAccount()): NinjaContext {
    const isCurrent = () => account === this.#account;
    return {
      ...this.transport,
      account,
      settings: this.#settings(),
      organizationLoads: this.#organizationLoads,
      documentSelections: this.#documentSelections,
      organizationCache: {
        get: () => (isCurrent() ? this.#directory.get() : null),
        set: (text) => isCurrent() && this.#directory.set(text),
      },
      saveImages: (images) =>
        isCurrent() && images !== this.#settings().images && this.#updateSettings({ images }),
    };
  }

  /** Until the test has passed nothing changes, so other operations go on with the old host and credential. */
  async connect(request: NinjaConnectRequest): Promise<string> {
    const host = ninjaHost(request.host);
    if (!host) throw new PublishError(`Enter your NinjaOne address, e.g. ${NINJA_SAMPLE_HOST}`);
    const auth = request.auth === 'signin' ? 'signin' : 'client';
    const keys = { clientId: request.clientId.trim(), clientSecret: request.clientSecret.trim() };
    if (!keys.clientId) throw new PublishError('Paste the Client ID from your NinjaOne client app.');
    if (auth === 'client' && !keys.clientSecret)
      throw new PublishError('Paste the Client secret from your NinjaOne client app.');

    const { fetch } = this.transport;
    const secret =
      auth === 'signin' ? await ninjaSignIn({ host, ...keys, fetch, open: this.uses.openExternal }) : keys;
    const account = this.#newAccount(host, auth, { ...secret, host });
    const label = await ninjaPublisher(this.context(account)).test();
    const moved = host !== this.#settings().host;
    this.setSecret(JSON.stringify(account.secret), { host, auth, ...(moved && { images: 'unknown' }) });
    this.#account = account;
    return label;
  }

  /** Replaces or removes the credential, and drops everything that belonged to the old one. */
  setSecret(text: string | null, settings: Partial<NinjaSettings> = {}): void {
    this.uses.secrets.set(KEY, text);
    this.#account = null;
    this.#documentSelections.clear();
    this.#directory.set(null);
    this.#updateSettings({ ...settings, kb: 'global', organizationId: 0, organizationName: '' });
  }

  #currentAccount(): NinjaAccount {
    const secret = this.storedSecret();
    const { host, auth } = this.#settings();
    if (secret && !host) throw new PublishError('Set up NinjaOne first (Settings → Integrations).');
    if (!secret || (secret.host ?? host) !== host)
      throw new PublishError('Connect NinjaOne in Settings → Integrations first.');
    if (this.#account?.host !== host || this.#account.auth !== auth)
      this.#account = this.#newAccount(host, auth, secret);
    return this.#account;
  }

  #newAccount(host: string, auth: NinjaSettings['auth'], secret: NinjaSecret): NinjaAccount {
    return new NinjaAccount(this.transport.fetch, host, auth, secret, (account) => {
      if (account === this.#account) this.uses.secrets.set(KEY, JSON.stringify(account.secret));
    });
  }

  #settings(): NinjaSettings {
    return this.uses.settings.get().publish.ninjaone;
  }

  #updateSettings(ninjaone: Partial<NinjaSettings>): void {
    this.uses.settingsChanged(this.uses.settings.update({ publish: { ninjaone } }));
  }
}
