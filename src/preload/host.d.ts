/** What the desktop layer gives the bridge script, in the script's own scope. Pages never see it. */
interface BridgeHost {
  invoke(channel: string, args: unknown[]): Promise<unknown>;
  /** Arrives before any request sent later by the same page. */
  send(channel: string, args: unknown[]): void;
  on(channel: string, listener: (payload: unknown) => void): () => void;
  /** The full path of a file the page got from a drop or a file field; "" when it has none. */
  pathForFile(file: File): Promise<string>;
  /** Offers an object of functions, and of records of functions, to the page as a global. */
  expose(name: string, api: object): void;
}

declare const bridgeHost: BridgeHost;
