import type { Browser } from 'playwright-core';
import { openSampleProgram } from '../../test/support/pictures/samples';

/** Full-HD screenshots of a program, all different, so that the engine cannot answer from what it has decoded. */
export async function sampleScreens(browser: Browser, count: number): Promise<Buffer[]> {
  const program = await openSampleProgram(browser, 1920, 1080);
  const screens: Buffer[] = [];
  for (let page = 1; page <= count; page += 1) {
    await program.evaluate((heading) => {
      (document.querySelector('h1') as HTMLElement).textContent = heading;
    }, `Customers, page ${page}`);
    screens.push(await program.screenshot());
  }
  await program.close();
  return screens;
}
