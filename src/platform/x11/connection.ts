import x11, { type XClient, type XDisplay, type XScreen } from 'x11';

/** A connection to the X server. The whole layer shares one for each purpose. */
export interface XConnection {
  readonly X: XClient;
  readonly screen: XScreen;
  readonly root: number;
  readonly display: XDisplay;
  /** A request with an answer, by its name in the `x11` package. */
  // biome-ignore lint/suspicious/noExplicitAny: the answer's shape depends on the request
  request<T = any>(name: string, ...args: unknown[]): Promise<T>;
  atom(name: string): Promise<number>;
  // biome-ignore lint/suspicious/noExplicitAny: each extension has its own requests
  extension<T = any>(name: string): Promise<T>;
}

/** Pictures are large: whatever else is asked must not wait behind them. */
type Purpose = 'requests' | 'pictures';

const opened = new Map<Purpose, Promise<XConnection>>();

/** Opens the connection at the first call; rejects when there is no display. */
export function connectX11(purpose: Purpose = 'requests'): Promise<XConnection> {
  const known = opened.get(purpose);
  if (known) return known;
  const connection = openX11();
  opened.set(purpose, connection);
  const forget = () => opened.delete(purpose);
  connection.then(({ X }) => X.on('end', forget), forget);
  return connection;
}

export async function closeX11(): Promise<void> {
  const all = [...opened.values()];
  opened.clear();
  for (const connection of all) (await connection.catch(() => null))?.X.terminate();
}

/** A connection of its own, for what the server must undo as soon as it closes. */
export function openX11(): Promise<XConnection> {
  return new Promise((resolve, reject) => {
    if (!process.env.DISPLAY) {
      reject(new Error('No display: the DISPLAY variable is not set'));
      return;
    }
    const client = x11.createClient({}, (error, display) => {
      if (error) reject(error);
      else resolve(wrap(display));
    });
    // Windows of other programs vanish at any time, so errors of requests nobody waits for are normal.
    client.on('error', reject);
  });
}

function wrap(display: XDisplay): XConnection {
  const X = display.client;
  const screen = display.screen[0]!;
  const request = <T>(name: string, ...args: unknown[]) =>
    new Promise<T>((resolve, reject) => {
      X[name](...args, (error: Error | null, value: T) => {
        if (error) reject(error);
        else resolve(value);
        return true;
      });
    });
  return {
    X,
    screen,
    root: screen.root,
    display,
    request,
    atom: (name) => request('InternAtom', false, name),
    extension: (name) => request('require', name),
  };
}
