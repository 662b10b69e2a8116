export { app } from './app';
export { ipcMain } from './bridge/ipcMain';
export { captureModule } from './capture';
export type * from './capture/types';
export { protocol } from './protocol';
export type * from './types';
export { BrowserWindow } from './window/browserWindow';
