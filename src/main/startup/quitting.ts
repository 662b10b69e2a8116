import { app } from '@platform';
import type { CaptureController } from '../capture/controller';
import type { Db } from '../db/database';
import type { GuideMeController } from '../guideme';
import { run } from '../run';

/** Lets Guide Me and a capture come to their end before the application quits, and closes what must not be cut off. */
export function installQuitHooks(guideMe: GuideMeController, capture: CaptureController, db: Db): void {
  let settled = false;

  app.on('before-quit', (event) => {
    run.quitting = true;
    if (settled) return;
    settled = true;
    event.preventDefault();
    guideMe.stop();
    Promise.allSettled([guideMe.settle(), capture.settle()]).then(() => app.quit());
  });

  // A page can refuse to close. Closing the window must then hide it again.
  app.on('quit-cancelled', () => {
    run.quitting = false;
    settled = false;
  });

  app.on('will-quit', () => {
    guideMe.stop();
    capture.shutdown();
    db.close();
  });
}
