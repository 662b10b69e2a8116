import type { Dialog } from '../types';
import { showOpenDialog, showSaveDialog } from './fileDialog';
import { showMessageBox } from './messageBox';

export const dialog: Dialog = { showOpenDialog, showSaveDialog, showMessageBox };
