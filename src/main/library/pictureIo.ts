import { readFile } from 'node:fs/promises';
import { clipboard, dialog } from '@platform';
import { writeWhole } from '../export/files';
import { run } from '../run';

/** How pictures come in from the person's files and clipboard, and go out to them. */
export interface PictureIo {
  /** None when cancelled. */
  pickImages(): Promise<Uint8Array[]>;
  clipboardImage(): Promise<Uint8Array | null>;
  copyImageFile(path: string): Promise<void>;
  /** False when cancelled. */
  saveImageFile(path: string, suggestedName: string): Promise<boolean>;
  /** One screenshot of the desktop; null when cancelled. */
  screenshot(): Promise<Uint8Array | null>;
}

export const pictureIo: Omit<PictureIo, 'screenshot'> = {
  async pickImages() {
    const files = await dialog.showOpenDialog(run.mainWindow, {
      title: 'Choose images',
      multiple: true,
      filters: [{ name: 'Images', extensions: ['png', 'jpg', 'jpeg', 'webp', 'gif'] }],
    });
    return Promise.all((files ?? []).map((file) => readFile(file)));
  },

  async clipboardImage() {
    for (const item of await clipboard.read()) {
      const type = item.types.find((offered) => offered.startsWith('image/'));
      if (type) return item.getType(type);
    }
    return null;
  },

  async copyImageFile(path) {
    const { default: sharp } = await import('sharp');
    await clipboard.write({ 'image/png': await sharp(path).autoOrient().png().toBuffer() });
  },

  async saveImageFile(path, suggestedName) {
    const target = await dialog.showSaveDialog(run.mainWindow, {
      title: 'Save image',
      defaultPath: suggestedName,
    });
    if (target) await writeWhole(target, await readFile(path));
    return target !== null;
  },
};
