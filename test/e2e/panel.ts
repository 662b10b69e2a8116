import dbus, { type MessageBus, type Variant } from 'dbus-next';
import { eventually } from '../support/eventually';
import { type Desktop, whenFileEnds } from './desktop';

const WATCHER = 'org.kde.StatusNotifierWatcher';

class Watcher extends dbus.interface.Interface {
  readonly items: string[] = [];
  /** Without it, browsers take the tray for one of the older kind. */
  readonly IsStatusNotifierHostRegistered = true;

  RegisterStatusNotifierItem(name: string): void {
    this.items.push(name);
  }
}
Watcher.configureMembers({
  methods: { RegisterStatusNotifierItem: { inSignature: 's' } },
  properties: { IsStatusNotifierHostRegistered: { signature: 'b', access: 'read' } },
});

interface TrayEntry {
  id: number;
  /** None for a separator. */
  label?: string;
}

/** A panel of the newer kind, which draws the tray icons of other programs and their menus. */
export class Panel {
  private readonly watcher = new Watcher(WATCHER);

  private constructor(private readonly bus: MessageBus) {}

  static async start(desktop: Desktop): Promise<Panel> {
    const panel = new Panel(dbus.sessionBus({ busAddress: desktop.env.DBUS_SESSION_BUS_ADDRESS }));
    panel.bus.export('/StatusNotifierWatcher', panel.watcher);
    await panel.bus.requestName(WATCHER, 0);
    whenFileEnds(() => panel.bus.disconnect());
    return panel;
  }

  /** How many icons were shown so far. */
  get icons(): number {
    return this.watcher.items.length;
  }

  /** The menu of the icon that came last. */
  async menu(): Promise<TrayEntry[]> {
    const [, [, , entries]] = (await this.call('GetLayout', 'iias', 0, -1, [])) as [
      number,
      [0, object, Variant[]],
    ];
    return entries.map(({ value: [id, { label }] }) => ({ id, label: label?.value }));
  }

  async choose(label: string): Promise<void> {
    const find = async () => {
      const found = (await this.menu()).find((each) => each.label === label);
      if (!found) throw new Error(`The tray menu has no “${label}”`);
      return found;
    };
    const entry = await eventually(find);
    await this.call('Event', 'isvu', entry.id, 'clicked', new dbus.Variant('s', ''), 0);
  }

  private async call(member: string, signature: string, ...body: unknown[]): Promise<unknown[]> {
    const destination = this.watcher.items.at(-1);
    if (!destination) throw new Error('There is no tray icon');
    const menu = { destination, path: '/Menu', interface: 'com.canonical.dbusmenu' };
    const reply = await this.bus.call(new dbus.Message({ ...menu, member, signature, body }));
    return reply?.body ?? [];
  }
}
