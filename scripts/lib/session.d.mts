export interface VirtualDisplay {
  /** Such as ":5". */
  display: string;
  stop(): Promise<void>;
}

export function startVirtualDisplay(size?: { width?: number; height?: number }): Promise<VirtualDisplay>;
export function startSessionBus(display?: string): Promise<{ address: string; stop(): Promise<void> }>;
