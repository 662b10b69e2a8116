import { Tray } from '@platform';

interface TrayActions {
  open: () => void;
  capture: () => void;
  checkUpdates: () => void;
  quit: () => void;
}

/** The icon in the notification area and its menu. */
export class AppTray {
  private tray: Tray | null = null;

  constructor(
    private readonly iconPath: string,
    private readonly actions: TrayActions,
  ) {}

  get visible(): boolean {
    return this.tray?.isShown ?? false;
  }

  show(): void {
    if (this.tray) return;
    const { open, capture, checkUpdates, quit } = this.actions;
    this.tray = new Tray({
      icon: this.iconPath,
      toolTip: 'Dovra',
      menu: [
        { label: 'Open Dovra', click: open },
        { label: 'New guide and capture steps…', click: capture },
        { type: 'separator' },
        { label: 'Check for updates', click: checkUpdates },
        { type: 'separator' },
        { label: 'Quit Dovra', click: quit },
      ],
      onClick: open,
    });
  }

  hide(): void {
    this.tray?.destroy();
    this.tray = null;
  }
}
