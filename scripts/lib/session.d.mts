export interface VirtualDisplay {
  /** Such as ":5". */
  display: string;
  stop(): Promise<void>;
}

export function startVirtualDisplay(size?: { width?: number; height?: number }): Promise<VirtualDisplay>;
export function startSessionBus(
  display?: string,
  options?: { account?: string[]; config?: string; env?: NodeJS.ProcessEnv },
): Promise<{ address: string; stop(): Promise<void> }>;
