import { openScreen, screen } from '../../desktop/screen';
import type { Display, PhysicalPoint } from '../../types';
import type { NativeMonitor } from '../types';

const DPI_AT_FULL_SIZE = 96;

let opened: Promise<void> | null = null;

export async function listMonitors(): Promise<NativeMonitor[]> {
  opened ??= openScreen();
  await opened;
  return screen.getAllDisplays().map(toMonitor);
}

const toMonitor = ({ id, primary, physicalBounds, scaleFactor }: Display): NativeMonitor => ({
  id,
  isPrimary: primary,
  bounds: physicalBounds,
  scaleFactor,
  dpi: Math.round(scaleFactor * DPI_AT_FULL_SIZE),
});

/** The monitor that holds the point, else the nearest one. */
export async function monitorAt({ x, y }: PhysicalPoint): Promise<NativeMonitor> {
  const monitors = await listMonitors();
  const distance = ({ bounds }: NativeMonitor) =>
    Math.hypot(
      Math.max(bounds.x - x, 0, x - (bounds.x + bounds.width - 1)),
      Math.max(bounds.y - y, 0, y - (bounds.y + bounds.height - 1)),
    );
  const nearest = monitors.toSorted((a, b) => distance(a) - distance(b))[0];
  if (!nearest) throw new Error('No monitor is switched on');
  return nearest;
}
