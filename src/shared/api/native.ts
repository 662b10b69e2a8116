import type { MonitorShot, NativeMonitor, NativeStatus, ProbeResult } from '../capture/native';
import { operations } from './operations';

/** Diagnostics of the capture module. */
export interface NativeApi {
  status(): Promise<NativeStatus>;
  monitors(): Promise<NativeMonitor[]>;
  /** What is under the pointer after a delay in milliseconds. */
  probe(delayMs: number): Promise<ProbeResult>;
  captureMonitor(id: string): Promise<MonitorShot>;
}

export const nativeMethods = operations<NativeApi>()('status', 'monitors', 'probe', 'captureMonitor');
