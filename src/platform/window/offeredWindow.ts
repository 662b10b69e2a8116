import { connectX11 } from '../x11/connection';

/** The engine captures the window of this title without asking the person. */
export const OFFERED_TITLE = 'window-offered-for-capture';

const LONGEST_OFFER_MS = 10_000;
const WHOLE_TITLE = 0x1fffffff;

let takeBack: (() => void) | null = null;

/**
 * Lets the engine's next capture find this window. It looks at the old title property, which window managers
 * only show for programs that have no newer one.
 */
export async function offerWindow(window: number): Promise<void> {
  endOffer();
  const { X, request } = await connectX11();
  const { WM_NAME, STRING } = X.atoms;
  const title = await request('GetProperty', 0, window, WM_NAME, 0, 0, WHOLE_TITLE);
  X.ChangeProperty(0, window, WM_NAME, STRING, 8, OFFERED_TITLE);
  const timer = setTimeout(endOffer, LONGEST_OFFER_MS);
  takeBack = () => {
    clearTimeout(timer);
    if (title.type) X.ChangeProperty(0, window, WM_NAME, title.type, title.format, title.data);
    else X.DeleteProperty(window, WM_NAME);
  };
}

export function endOffer(): void {
  takeBack?.();
  takeBack = null;
}
