export { app } from './app';
export { ipcMain } from './bridge/ipcMain';
export { protocol } from './protocol';
export type * from './types';
export { BrowserWindow } from './window/browserWindow';
