// The freedesktop Secret Service, on D-Bus.
import { dbus } from '../dbus';
import { manifest } from '../paths';
import { callBus, onBusSignal } from '../sessionBus';

const SERVICE = 'org.freedesktop.secrets';
const ROOT = '/org/freedesktop/secrets';
const NOTHING = '/';

type Secret = [session: string, parameters: Buffer, value: Buffer, contentType: string];

function call<T extends unknown[]>(path: string, member: string, signature = '', body: unknown[] = []) {
  const [group, name] = member.split('.') as [string, string];
  const request = { path, interface: `org.freedesktop.Secret.${group}`, member: name, signature, body };
  return callBus<T>({ destination: SERVICE, ...request });
}

/**
 * The value that the system's keyring keeps under this application's name, made with `create` when there is
 * none yet. Null when the keyring has no place for it. May wait for the person to unlock the keyring.
 */
export async function keyringValue(create: () => Buffer): Promise<Buffer | null> {
  const attributes = { application: manifest.name };
  const [, session] = await call<[unknown, string]>(ROOT, 'Service.OpenSession', 'sv', [
    'plain',
    new dbus.Variant('s', ''),
  ]);
  const [open, locked] = await call<[string[], string[]]>(ROOT, 'Service.SearchItems', 'a{ss}', [attributes]);
  const item = open[0] ?? (locked[0] && (await unlock(locked[0])));
  if (item) {
    const [secret] = await call<[Secret]>(item, 'Item.GetSecret', 'o', [session]);
    return secret[2];
  }

  const [collection] = await call<[string]>(ROOT, 'Service.ReadAlias', 's', ['default']);
  if (collection === NOTHING) return null;
  const value = create();
  const [created] = await call<[string]>(collection, 'Collection.CreateItem', 'a{sv}(oayays)b', [
    {
      'org.freedesktop.Secret.Item.Label': new dbus.Variant('s', manifest.productName),
      'org.freedesktop.Secret.Item.Attributes': new dbus.Variant('a{ss}', attributes),
    },
    [session, Buffer.alloc(0), value, 'application/octet-stream'],
    false,
  ]);
  return created === NOTHING ? null : value;
}

/** Asks the person to open the keyring; null when they would rather not. */
async function unlock(item: string): Promise<string | null> {
  const [open, prompt] = await call<[string[], string]>(ROOT, 'Service.Unlock', 'ao', [[item]]);
  if (prompt === NOTHING) return open[0] ?? null;
  let answer = (_dismissed: boolean) => {};
  const dismissed = new Promise<boolean>((resolve) => {
    answer = resolve;
  });
  const stop = await onBusSignal(prompt, 'Completed', ([value]) => answer(value as boolean));
  await call(prompt, 'Prompt.Prompt', 's', ['']);
  const refused = await dismissed;
  stop();
  return refused ? null : item;
}
