import type { DesktopCapture } from './desktopCapture';
import type { HookConfig, HookEvent } from './types';

/** What the core asks of the capture thread: the operations of its module, with the hook's events as messages. */
export type Operations = Omit<DesktopCapture, 'startClickHook'> & {
  /** `run` comes back with every event of this hook. */
  startClickHook(run: number, config: HookConfig): Promise<void>;
};

type Operation = keyof Operations;

export interface Call<Name extends Operation = Operation> {
  id: number;
  name: Name;
  args: Parameters<Operations[Name]>;
}

export type Answer =
  | { kind: 'event'; run: number; event: HookEvent }
  | { kind: 'value'; id: number; value: unknown }
  | { kind: 'error'; id: number; message: string };

export type Result<Name extends Operation> = Promise<Awaited<ReturnType<Operations[Name]>>>;
