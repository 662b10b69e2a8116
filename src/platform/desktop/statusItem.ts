// The tray icon as a D-Bus StatusNotifierItem with a com.canonical.dbusmenu menu.
import type { Variant } from 'dbus-next';
import { dbus } from '../dbus';
import { readIcon } from '../iconFile';
import { manifest } from '../paths';
import type { MenuItem, TrayOptions } from '../types';
import type { ShowIcon } from './tray';

export const WATCHER = 'org.kde.StatusNotifierWatcher';
const ITEM_PATH = '/StatusNotifierItem';
const MENU_PATH = '/Menu';

const { Interface } = dbus.interface;
const readOnly = (signature: string) => ({ signature, access: 'read' as const });

class StatusItem extends Interface {
  readonly Category = 'ApplicationStatus';
  readonly Id = manifest.name;
  readonly Title = manifest.productName;
  readonly Status = 'Active';
  readonly IconName = '';
  readonly IconPixmap;
  readonly ToolTip;
  readonly Menu = MENU_PATH;
  readonly ItemIsMenu = false;

  constructor(private readonly options: TrayOptions) {
    super('org.kde.StatusNotifierItem');
    this.IconPixmap = readIcon(options.icon).map(({ width, height, pixels }) => [width, height, pixels]);
    this.ToolTip = ['', [], options.toolTip, ''];
  }

  Activate(): void {
    this.options.onClick();
  }

  SecondaryActivate(): void {
    this.options.onClick();
  }
}

StatusItem.configureMembers({
  properties: {
    Category: readOnly('s'),
    Id: readOnly('s'),
    Title: readOnly('s'),
    Status: readOnly('s'),
    IconName: readOnly('s'),
    IconPixmap: readOnly('a(iiay)'),
    ToolTip: readOnly('(sa(iiay)ss)'),
    Menu: readOnly('o'),
    ItemIsMenu: readOnly('b'),
  },
  methods: { Activate: { inSignature: 'ii' }, SecondaryActivate: { inSignature: 'ii' } },
});

type Properties = Record<string, Variant>;
type Layout = [id: number, properties: Properties, children: Variant[]];

/** The menu's own node is 0; its entries count from 1. */
class StatusMenu extends Interface {
  readonly Version = 3;
  readonly Status = 'normal';
  readonly TextDirection = 'ltr';
  readonly IconThemePath: string[] = [];

  constructor(private readonly items: MenuItem[]) {
    super('com.canonical.dbusmenu');
  }

  GetLayout(parent: number, depth: number): [revision: number, layout: Layout] {
    const entry = (id: number): Layout => [id, this.propertiesOf(id), []];
    if (parent !== 0) return [1, entry(parent)];
    const children =
      depth === 0 ? [] : this.items.map((_, index) => new dbus.Variant('(ia{sv}av)', entry(index + 1)));
    return [1, [0, this.propertiesOf(0), children]];
  }

  GetGroupProperties(ids: number[]): [id: number, properties: Properties][] {
    const wanted = ids.length > 0 ? ids : [0, ...this.items.map((_, index) => index + 1)];
    return wanted.map((id) => [id, this.propertiesOf(id)]);
  }

  Event(id: number, event: string): void {
    if (event === 'clicked') this.items[id - 1]?.click?.();
  }

  EventGroup(events: [id: number, event: string][]): number[] {
    for (const [id, event] of events) this.Event(id, event);
    return [];
  }

  AboutToShow(): boolean {
    return false;
  }

  private propertiesOf(id: number): Properties {
    const text = (value: string) => new dbus.Variant('s', value);
    if (id === 0) return { 'children-display': text('submenu') };
    const item = this.items[id - 1];
    if (!item?.label) return { type: text('separator') };
    // An underscore would mark the key that chooses the entry.
    return { label: text(item.label.replaceAll('_', '__')) };
  }
}

StatusMenu.configureMembers({
  properties: {
    Version: readOnly('u'),
    Status: readOnly('s'),
    TextDirection: readOnly('s'),
    IconThemePath: readOnly('as'),
  },
  methods: {
    GetLayout: { inSignature: 'iias', outSignature: 'u(ia{sv}av)' },
    GetGroupProperties: { inSignature: 'aias', outSignature: 'a(ia{sv})' },
    Event: { inSignature: 'isvu' },
    EventGroup: { inSignature: 'a(isvu)', outSignature: 'ai' },
    AboutToShow: { inSignature: 'i', outSignature: 'b' },
  },
});

/** The newer way: the panel draws icon and menu itself from what it reads over the bus. */
export const showStatusItem: ShowIcon = (options, onTaken) => {
  // The panel drops the icon when its connection closes.
  const bus = dbus.sessionBus();
  bus.on('error', (error) => console.error('[platform] The tray icon could not be shown', error));
  bus.once('connect', async () => {
    bus.export(ITEM_PATH, new StatusItem(options));
    bus.export(MENU_PATH, new StatusMenu(options.menu));
    const name = `org.kde.StatusNotifierItem-${process.pid}-${++made}`;
    await bus.requestName(name, 0);
    const register = { member: 'RegisterStatusNotifierItem', signature: 's', body: [name] };
    await bus.call(
      new dbus.Message({
        destination: WATCHER,
        path: '/StatusNotifierWatcher',
        interface: WATCHER,
        ...register,
      }),
    );
    onTaken(true);
  });
  return () => {
    // A panel may still ask for something, and an answer could no longer be sent.
    bus.addMethodHandler(() => true);
    bus.disconnect();
  };
};

let made = 0;
