import type { Session } from './connection';

interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
}

interface FoundPage {
  targetId: string;
  sessionId: string;
}

/** Tells which page of the engine is the one that was just opened, and closes those that nobody asked for. */
export class PageFinder {
  private readonly sessions = new Map<string, string>();
  private readonly found = new Map<string, FoundPage>();
  private readonly waiting = new Map<string, (page: FoundPage) => void>();

  constructor(
    browser: Session,
    private readonly blankPage: string,
    closeOthers: boolean,
  ) {
    browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      this.sessions.set(targetInfo.targetId, sessionId);
      this.look(targetInfo);
    });
    browser.on('Target.targetCreated', ({ targetInfo: { targetId, type, url } }) => {
      const isPage = type === 'page' || url.startsWith('devtools:');
      if (closeOthers && isPage && url && !url.startsWith(this.blankPage))
        browser.tell('Target.closeTarget', { targetId });
    });
    browser.on('Target.targetInfoChanged', ({ targetInfo }) => this.look(targetInfo));
    browser.on('Target.targetDestroyed', ({ targetId }) => this.sessions.delete(targetId));
    browser.tell('Target.setDiscoverTargets', { discover: true });
    browser.tell('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
      filter: [{ type: 'page' }],
    });
  }

  /** The blank page with this address, as soon as it is there. */
  find(url: string): Promise<FoundPage> {
    const page = this.found.get(url);
    this.found.delete(url);
    return page ? Promise.resolve(page) : new Promise((resolve) => this.waiting.set(url, resolve));
  }

  private look({ type, url, targetId }: TargetInfo): void {
    const sessionId = this.sessions.get(targetId);
    if (type !== 'page' || !sessionId || !url.startsWith(this.blankPage)) return;
    const waiting = this.waiting.get(url);
    this.waiting.delete(url);
    if (waiting) waiting({ targetId, sessionId });
    else this.found.set(url, { targetId, sessionId });
  }
}
