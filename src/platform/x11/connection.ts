import x11, { type XClient, type XDisplay, type XScreen } from 'x11';

/** The one connection to the X server that the whole layer shares. */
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

let opened: Promise<XConnection> | null = null;

/** Opens the connection at the first call; rejects when there is no display. */
export function connectX11(): Promise<XConnection> {
  opened ??= openX11().then(
    (connection) => {
      connection.X.on('end', () => {
        opened = null;
      });
      return connection;
    },
    (error) => {
      opened = null;
      throw error;
    },
  );
  return opened;
}

export async function closeX11(): Promise<void> {
  const connection = await opened?.catch(() => null);
  opened = null;
  connection?.X.terminate();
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
