import type { Step } from '@shared/records';
import { openBrowserPage } from '../../test/support/browserPage';
import type { Drawing } from '../../test/support/pictures/page';

declare const drawing: Drawing;

/** A browser page that does nothing but draw the pictures of an export. */
export async function openBareDrawing() {
  const { browser, page, pictures } = await openBrowserPage('test/support/pictures/page.tsx', 'production');
  return {
    browser,
    /** Gives the steps these screenshots, and returns the function that draws them all. */
    async load(steps: Step[], screens: Buffer[]) {
      for (const [at, { guideId, imagePath }] of steps.entries())
        pictures.set(`${guideId}/${imagePath}`, screens[at]!);
      await page.evaluate(keepFetched);
      await page.evaluate(drawAll, steps);
      return () => page.evaluate(drawAll, steps);
    },
  };
}

/** Runs in the bare page. Its pictures come slowly through the debugger, so it keeps them in memory. */
function keepFetched(): void {
  const load = fetch;
  const kept = new Map<string, Blob>();
  globalThis.fetch = async (address) => {
    const key = String(address);
    if (!kept.has(key)) kept.set(key, await (await load(address)).blob());
    return new Response(kept.get(key));
  };
}

/** Runs in the bare page, and draws as many pictures at once as the export pipeline does. */
async function drawAll(steps: Step[]): Promise<void> {
  const lane = async () => {
    for (let step = steps.shift(); step; step = steps.shift())
      await drawing.rasterizeStep(step, { format: 'png', quality: 1, maxSide: 1600, clickMarkers: true });
  };
  await Promise.all(Array.from({ length: 6 }, lane));
}
