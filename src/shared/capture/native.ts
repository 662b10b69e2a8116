import type { PhysicalPoint, PhysicalRect } from '../geometry';

/** What the native capture module reports about the desktop. */

export interface NativeMonitor {
  id: string;
  isPrimary: boolean;
  bounds: PhysicalRect;
  /** 1 = 100 %. */
  scaleFactor: number;
  dpi: number;
}

export interface NativeWindow {
  handle: number;
  title: string;
  processName: string;
  bounds: PhysicalRect;
}

interface NativeElement {
  name: string;
  label: string;
  controlType: string;
  bounds: PhysicalRect;
  isPassword: boolean;
  processName: string;
  frameworkId: string;
  automationId: string;
}

export interface NativeStatus {
  available: boolean;
  path: string | null;
  error: string | null;
}

export interface ProbeResult {
  cursor: PhysicalPoint;
  monitor: NativeMonitor;
  windowAtCursor: NativeWindow | null;
  activeWindow: NativeWindow | null;
  element: NativeElement | null;
  /** Whole milliseconds. */
  timings: { window: number; element: number };
}

export interface MonitorShot {
  width: number;
  height: number;
  dataUrl: string;
  ms: number;
}
