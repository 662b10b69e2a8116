import { app } from '@platform';
import { broadcast } from './broadcast';
import { guardWebContents } from './security';
import { dropDevelopmentVariables } from './startup/environment';
import { reportFailedStart, reportLostWindows, survive } from './startup/failures';
import { queueGuideFiles } from './startup/openedFiles';
import { resolveUserData } from './startup/userData';
import { openExternal } from './system';
import { appOrigin } from './windows';
import { registerImageScheme } from './windows/schemes';

async function start(): Promise<void> {
  if (app.isPackaged) dropDevelopmentVariables(process.env);
  app.setPath('userData', process.env.VANTORELLE_USER_DATA || resolveUserData(app.getPath('userData')));

  // The run that holds the lock has been told of this start, and shows its window.
  if (!app.requestSingleInstanceLock()) app.exit();

  app.on('web-contents-created', (contents) =>
    guardWebContents(contents, {
      origin: appOrigin,
      openExternal: (address) => openExternal(address).catch(() => {}),
    }),
  );
  registerImageScheme();

  queueGuideFiles(app.args, process.cwd());
  app.on('second-instance', (args, workingDirectory) => {
    if (queueGuideFiles(args, workingDirectory)) broadcast('open-files');
  });

  app.on('window-all-closed', () => app.quit());
  app.on('engine-lost', reportLostWindows);
  // Loading the rest takes a while, and Chromium takes longer to start.
  await app.whenLaunched();
  const { startCore } = await import('./startup/ready');
  await startCore();
  survive();
}

start().catch(reportFailedStart);
