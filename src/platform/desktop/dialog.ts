import type { Dialog } from '../types';
import { showOpenDialog, showSaveDialog } from './fileDialog';
import { showMessageBox } from './messageBox';
import { showModal } from './modal';

export const dialog: Dialog = {
  showOpenDialog: (owner, options) => showModal(owner, () => showOpenDialog(owner, options)),
  showSaveDialog: (owner, options) => showModal(owner, () => showSaveDialog(owner, options)),
  showMessageBox: (owner, options) => showModal(owner, () => showMessageBox(owner, options)),
};
