/** The part of the `x11` package that the desktop layer uses. */
declare module 'x11' {
  export interface XEvent {
    name: string;
    type: number;
    wid: number;
    rawData: Buffer;
    // biome-ignore lint/suspicious/noExplicitAny: each event has its own fields
    [field: string]: any;
  }

  export type Reply<T> = (error: Error | null, value: T) => unknown;

  export interface XClient {
    atoms: Record<string, number>;
    atom_names: Record<number, string>;
    AllocID(): number;
    on(event: 'event', listener: (event: XEvent) => void): void;
    on(event: 'error', listener: (error: Error) => void): void;
    on(event: 'end', listener: () => void): void;
    off(event: string, listener: (...args: never[]) => void): void;
    require(name: string, reply: Reply<unknown>): void;
    terminate(): void;
    // biome-ignore lint/suspicious/noExplicitAny: more than a hundred requests, documented by the package
    [request: string]: any;
  }

  export interface XScreen {
    root: number;
    root_depth: number;
    root_visual: number;
    pixel_width: number;
    pixel_height: number;
  }

  export interface XDisplay {
    client: XClient;
    screen: XScreen[];
    /** The bits of an id that a client counts up. */
    resource_mask: number;
    min_keycode: number;
    max_keycode: number;
  }

  const x11: {
    createClient(options: { display?: string }, ready: Reply<XDisplay>): XClient;
    eventMask: Record<string, number>;
    eventTypes: Record<string, number>;
    /** As in `XK_a`; a description that begins with a character in parentheses is of a key that writes it. */
    keySyms: Record<string, { code: number; description: string | null }>;
  };
  export default x11;
}
