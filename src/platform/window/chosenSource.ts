import { screen } from '../desktop/screen';
import { mirrorScreen } from './mirroredScreen';
import { offerWindow } from './offeredWindow';

let mirror: { owner: object; stop(): void } | null = null;

/** Sees to it that the engine's next capture takes this source; answers what the engine has to look for. */
export async function chooseSource(owner: object, sourceId: string): Promise<'screen' | 'window'> {
  mirror?.stop();
  mirror = null;
  const [kind, id] = sourceId.split(':');
  if (kind === 'window') {
    await offerWindow(Number(id));
    return 'window';
  }
  const displays = screen.getAllDisplays();
  const display = displays.find((one) => one.id === id);
  if (!display) throw new Error('This screen is switched off');
  if (displays.length === 1) return 'screen';
  const { window, stop } = await mirrorScreen(display.physicalBounds);
  mirror = { owner, stop };
  await offerWindow(window);
  return 'window';
}

/** The page's capture is over, or the page is gone. */
export function endCapture(owner: object): void {
  if (mirror?.owner !== owner) return;
  mirror.stop();
  mirror = null;
}
