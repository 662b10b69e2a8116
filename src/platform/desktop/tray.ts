import { callBus, onBusSignal } from '../sessionBus';
import type { Tray as TrayIcon, TrayOptions } from '../types';
import { showSocketIcon } from './socketIcon';
import { showStatusItem, WATCHER } from './statusItem';

const BUS = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};

/** Desktops show tray icons in one of two ways, and their panel may come, go or restart at any time. */
export class Tray implements TrayIcon {
  private hide: (() => void) | null = null;
  private stopWatching = () => {};
  private destroyed = false;

  constructor(private readonly options: TrayOptions) {
    this.watch().catch(() => this.show(false));
  }

  destroy(): void {
    this.destroyed = true;
    this.stopWatching();
    this.hide?.();
  }

  private async watch(): Promise<void> {
    this.stopWatching = await onBusSignal(BUS.path, 'NameOwnerChanged', ([name, , owner]) => {
      if (name === WATCHER) this.show(owner !== '');
    });
    const [present] = await callBus<[boolean]>({
      ...BUS,
      member: 'NameHasOwner',
      signature: 's',
      body: [WATCHER],
    });
    this.show(present);
  }

  private show(asStatusItem: boolean): void {
    this.hide?.();
    if (this.destroyed) this.stopWatching();
    else this.hide = asStatusItem ? showStatusItem(this.options) : showSocketIcon(this.options);
  }
}
