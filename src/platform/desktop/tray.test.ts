import dbus, { type Variant } from 'dbus-next';
import { expect, test, vi } from 'vitest';
import { Desktop } from '../../../test/e2e/desktop';
import { callBus } from '../sessionBus';
import { Tray } from './tray';

/** The part of a panel that takes in the icons of the newer kind. */
class Panel extends dbus.interface.Interface {
  readonly items: string[] = [];

  RegisterStatusNotifierItem(name: string): void {
    this.items.push(name);
  }
}
Panel.configureMembers({ methods: { RegisterStatusNotifierItem: { inSignature: 's' } } });

test('the icon stands in panels of both kinds, and goes when it is taken away', async () => {
  const desktop = await Desktop.start();
  desktop.program('trayer', '--edge', 'top', '--align', 'left', '--widthtype', 'request', '--height', '24');
  const clicks: string[] = [];
  const tray = new Tray({
    icon: 'build/icon.ico',
    toolTip: 'Dovra',
    menu: [
      { label: 'Open Dovra_1', click: () => clicks.push('open') },
      { type: 'separator' },
      { label: 'Quit', click: () => clicks.push('quit') },
    ],
    onClick: () => clicks.push('icon'),
  });
  await vi.waitFor(
    async () => {
      await desktop.click(12, 12);
      expect(clicks).toContain('icon');
    },
    { timeout: 10_000, interval: 200 },
  );
  await desktop.xdotool('mousemove', '12', '12', 'click', '3');
  await vi.waitFor(async () => {
    await desktop.press('Down', 'Return');
    expect(clicks).toContain('open');
  });

  const panel = new Panel('org.kde.StatusNotifierWatcher');
  const bus = dbus.sessionBus();
  bus.export('/StatusNotifierWatcher', panel);
  await bus.requestName('org.kde.StatusNotifierWatcher', 0);
  await vi.waitFor(() => expect(panel.items).toHaveLength(1));
  const [destination = ''] = panel.items;
  const menu = { destination, path: '/Menu', interface: 'com.canonical.dbusmenu' };
  const layout = { ...menu, member: 'GetLayout', signature: 'iias', body: [0, -1, []] };
  const [, [, , entries]] = await callBus<[number, [number, object, Variant[]]]>(layout);
  const labels = entries.map(({ value: [id, { label }] }) => [id, label?.value]);
  expect(labels).toEqual([
    [1, 'Open Dovra__1'],
    [2, undefined],
    [3, 'Quit'],
  ]);
  const choice = [3, 'clicked', new dbus.Variant('s', ''), 0];
  await callBus({ ...menu, member: 'Event', signature: 'isvu', body: choice });
  expect(clicks.at(-1)).toBe('quit');

  tray.destroy();
  await vi.waitFor(() => expect(callBus(layout)).rejects.toThrow());
  bus.disconnect();
});
