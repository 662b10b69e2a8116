import type { Session } from './connection';

interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
}

/** Tells which page of the engine is the one that was just opened, and closes those that nobody asked for. */
export class PageFinder {
  private readonly found = new Map<string, string>();
  private readonly waiting = new Map<string, (targetId: string) => void>();

  constructor(
    browser: Session,
    private readonly blankPage: string,
    closeOthers: boolean,
  ) {
    browser.on('Target.targetCreated', ({ targetInfo }) => {
      if (!this.look(targetInfo) && closeOthers && targetInfo.type === 'page' && targetInfo.url)
        browser.tell('Target.closeTarget', { targetId: targetInfo.targetId });
    });
    browser.on('Target.targetInfoChanged', ({ targetInfo }) => this.look(targetInfo));
    browser.tell('Target.setDiscoverTargets', { discover: true });
  }

  /** The blank page with this address, as soon as it is there. */
  find(url: string): Promise<string> {
    const targetId = this.found.get(url);
    this.found.delete(url);
    return targetId ? Promise.resolve(targetId) : new Promise((resolve) => this.waiting.set(url, resolve));
  }

  private look({ type, url, targetId }: TargetInfo): boolean {
    if (type !== 'page' || !url.startsWith(this.blankPage)) return false;
    const waiting = this.waiting.get(url);
    this.waiting.delete(url);
    if (waiting) waiting(targetId);
    else this.found.set(url, targetId);
    return true;
  }
}
