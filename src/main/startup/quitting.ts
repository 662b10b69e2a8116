import { app } from '@platform';
import type { CaptureController } from '../capture/controller';
import type { Db } from '../db/database';
import type { GuideMeController } from '../guideme';
import { run } from '../run';
import type { ScanService } from '../scan';

/**
 * Lets Guide Me, a capture and the hiding of a text come to their end before the application quits, and closes what must
 * not be cut off. Who asks again need not wait.
 */
export function installQuitHooks(
  guideMe: GuideMeController,
  capture: CaptureController,
  scan: ScanService,
  db: Db,
): void {
  /** The quit that waits for them. */
  let waiting: object | null = null;

  app.on('before-quit', (event) => {
    run.quitting = true;
    if (waiting) return;
    const quit = {};
    waiting = quit;
    event.preventDefault();
    guideMe.stop();
    Promise.allSettled([guideMe.settle(), capture.settle(), scan.settle()]).then(() => {
      if (waiting === quit) app.quit();
    });
  });

  const stay = () => {
    run.quitting = false;
    waiting = null;
  };
  // A page can refuse to close. Closing the window must then hide it again.
  app.on('quit-cancelled', stay);
  // Who starts it again meanwhile goes on working in it.
  app.on('second-instance', stay);

  app.on('will-quit', () => {
    guideMe.stop();
    capture.shutdown();
    db.close();
  });
}
