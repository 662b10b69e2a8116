import { app, BrowserWindow } from '@platform';

/** Meets everything that can hold back a quit, then comes back once. */
const [folder = '', restarted] = app.args;
app.setPath('userData', folder);
app.requestSingleInstanceLock();

let putOff = false;
app.on('before-quit', (event) => {
  console.log('before-quit');
  if (putOff) return;
  putOff = true;
  event.preventDefault();
  setTimeout(() => app.quit(), 10);
});
app.on('quit-cancelled', () => {
  console.log('quit-cancelled');
  if (restarted) {
    setTimeout(() => process.kill(process.pid, 'SIGTERM'), 600);
    return;
  }
  app.relaunch([folder, 'restarted']);
  app.quit();
});
app.on('window-all-closed', () => console.log('window-all-closed'));
app.on('will-quit', () => console.log('first will-quit'));
app.on('will-quit', () => console.log('second will-quit'));

await app.whenReady();
console.log(restarted ?? 'started');
if (restarted) {
  new BrowserWindow({}).on('close', (event) => event.preventDefault());
  process.kill(process.pid, 'SIGTERM');
} else {
  let refused = false;
  new BrowserWindow({}).on('close', (event) => {
    if (!refused) event.preventDefault();
    refused = true;
  });
  app.quit();
}
