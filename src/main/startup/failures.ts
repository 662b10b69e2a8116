import { app, dialog } from '@platform';
import { messageFor } from '../errors';
import { run } from '../run';

/** A start that failed half-way would hold the lock without a window: later starts would do nothing. */
export function reportFailedStart(error: unknown): Promise<void> {
  console.error('[startup] Dovra could not start', error);
  return giveUp('Dovra couldn’t start', messageFor(error));
}

export const reportLostWindows = () =>
  giveUp(
    'Dovra has to quit',
    'Its windows ended unexpectedly several times in a row. Your guides are kept: start Dovra again to carry on.',
  );

/** Says why the application cannot go on, then ends it. */
async function giveUp(message: string, detail: string): Promise<void> {
  run.quitting = true;
  process.exitCode = 1;
  await dialog
    .showMessageBox(null, {
      type: 'error',
      title: 'Dovra',
      message,
      detail,
      buttons: ['Quit'],
    })
    .catch(() => {});
  app.quit();
}

/** From now on a failure that nobody handled ends neither the application nor a capture in progress. */
export function survive(): void {
  for (const event of ['uncaughtException', 'unhandledRejection'])
    process.on(event, (error) => console.error('[core] A task failed', error));
}
