import { callBus, onBusSignal } from '../sessionBus';
import type { Tray as TrayIcon, TrayOptions } from '../types';
import { showSocketIcon } from './socketIcon';

const BUS = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};

/** Shows an icon and tells whether a panel has taken it, also when that changes. Answers what removes it. */
export type ShowIcon = (options: TrayOptions, onTaken: (taken: boolean) => void) => () => void;

/** Desktops show tray icons in one of two ways, and their panel may come, go or restart at any time. */
export class Tray implements TrayIcon {
  private hide: (() => void) | null = null;
  private stopWatching = () => {};
  private destroyed = false;
  isShown = false;

  constructor(private readonly options: TrayOptions) {
    this.watch().catch(() => this.show(showSocketIcon));
  }

  destroy(): void {
    this.destroyed = true;
    this.stopWatching();
    this.hide?.();
    this.isShown = false;
  }

  private async watch(): Promise<void> {
    // Brings the package of the message bus with it, which no window should wait for.
    const { showStatusItem, WATCHER } = await import('./statusItem');
    const show = (watched: boolean) => this.show(watched ? showStatusItem : showSocketIcon);
    this.stopWatching = await onBusSignal(BUS.path, 'NameOwnerChanged', ([name, , owner]) => {
      if (name === WATCHER) show(owner !== '');
    });
    const [present] = await callBus<[boolean]>({
      ...BUS,
      member: 'NameHasOwner',
      signature: 's',
      body: [WATCHER],
    });
    show(present);
  }

  private show(icon: ShowIcon): void {
    this.hide?.();
    this.isShown = false;
    if (this.destroyed) {
      this.stopWatching();
      return;
    }
    let isCurrent = true;
    const remove = icon(this.options, (taken) => {
      if (isCurrent) this.isShown = taken;
    });
    this.hide = () => {
      isCurrent = false;
      remove();
    };
  }
}
