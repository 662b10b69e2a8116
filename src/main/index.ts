import { app } from '@platform';
import { broadcast } from './broadcast';
import { dropDevelopmentVariables } from './environment';
import { reportFailedStart, reportLostWindows, survive } from './failures';
import { queueGuideFiles } from './guideFiles';
import { registerImageScheme } from './schemes';
import { guardWebContents } from './security';
import { openExternal } from './system';
import { resolveUserData } from './userData';
import { appOrigin } from './windows';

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
  // Loading the rest takes a while, and the page engine takes longer to start.
  await app.whenLaunched();
  const { startCore } = await import('./ready');
  await startCore();
  survive();
}

start().catch(reportFailedStart);
