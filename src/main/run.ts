import type { AppWindow } from '@platform';
import { ChosenFiles, ChosenFolders } from './allowLists';

/** What the whole core shares from its first line to its last. */
export const run = {
  chosenFolders: new ChosenFolders(),
  pickedFiles: new ChosenFiles(),
  mainWindow: null as AppWindow | null,
  /** Guide files handed to the application that the page has not taken yet. */
  openFiles: [] as string[],
  /** True once the application is really quitting, not just hiding its window. */
  quitting: false,
};
