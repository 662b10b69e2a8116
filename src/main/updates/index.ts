import type { UpdateState } from '@shared/updates';

export interface UpdateNotices {
  checking: [];
  none: [];
  available: [version: string];
  progress: [percent?: number];
  downloaded: [version?: string];
  error: [failure: unknown];
}

/**
 * What finds, downloads and installs a new version. Whoever provides one must check a package's signature
 * before it is installed.
 */
export interface UpdateClient {
  downloadAutomatically: boolean;
  installOnQuit: boolean;
  check(): Promise<unknown>;
  quitAndInstall(): void;
  on<N extends keyof UpdateNotices>(notice: N, listener: (...facts: UpdateNotices[N]) => void): void;
}

export interface UpdateServiceOptions {
  /** A policy switches updates off. */
  managed: boolean;
  client: UpdateClient | null;
  version: string;
  /** Whether the person wants background checks. */
  automatic: () => boolean;
  onState: (state: UpdateState) => void;
}

const FIRST_CHECK_MS = 15_000;
const CHECK_EVERY_MS = 6 * 60 * 60 * 1000;
const BUSY: UpdateState['status'][] = ['checking', 'downloading', 'ready'];

/** A failure in words short enough for the updates card. */
function readable(failure: unknown): string {
  const text = failure instanceof Error ? failure.message : String(failure);
  if (/ENOTFOUND|ECONNREFUSED|ETIMEDOUT|net::ERR_/i.test(text))
    return 'Couldn’t reach the update server. Check your connection.';
  if (text.includes('404')) return 'No release was found at the update location.';
  return (text.split(/\r?\n/)[0] ?? '').slice(0, 200);
}

export class UpdateService {
  private state: UpdateState;
  private readonly client: UpdateClient | null;
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly options: UpdateServiceOptions) {
    const { managed, client, version } = options;
    this.client = managed ? null : client;
    this.state = { status: managed ? 'managed' : client ? 'idle' : 'unsupported', version };
    if (this.client) this.follow(this.client);
  }

  get(): UpdateState {
    return this.state;
  }

  /** Looks for a new version now, unless one is already on its way. */
  async check(): Promise<UpdateState> {
    if (!this.client || BUSY.includes(this.state.status)) return this.state;
    this.change({ status: 'checking', message: undefined });
    try {
      await this.client.check();
    } catch (failure) {
      this.fail(failure);
    }
    return this.state;
  }

  install(): void {
    if (this.state.status === 'ready') this.client?.quitAndInstall();
  }

  start(): void {
    if (!this.client) return;
    const checkWhenWanted = () => {
      if (this.options.automatic()) this.check();
    };
    setTimeout(checkWhenWanted, FIRST_CHECK_MS).unref();
    this.timer = setInterval(checkWhenWanted, CHECK_EVERY_MS).unref();
  }

  stop(): void {
    clearInterval(this.timer);
  }

  private follow(client: UpdateClient): void {
    client.downloadAutomatically = true;
    client.installOnQuit = true;
    client.on('checking', () => this.change({ status: 'checking' }));
    client.on('none', () => this.change({ status: 'current', checkedAt: new Date().toISOString() }));
    client.on('available', (available) => this.change({ status: 'downloading', available, percent: 0 }));
    client.on('progress', (percent = 0) =>
      this.change({ status: 'downloading', percent: Math.round(percent) }),
    );
    client.on('downloaded', (version) =>
      this.change({ status: 'ready', available: version ?? this.state.available }),
    );
    client.on('error', (failure) => this.fail(failure));
  }

  private fail(failure: unknown): void {
    this.change({ status: 'error', message: readable(failure) });
  }

  private change(change: Partial<UpdateState>): void {
    this.state = { ...this.state, ...change };
    this.options.onState(this.state);
  }
}
