import type { InsertionPoint } from './insertionPoint';

/** The dialogs of the editor page, of which one is open at a time. */
export type EditorDialog =
  | 'capture'
  | 'settings'
  | 'trash'
  | 'export'
  /** Steps of another guide. */
  | { import: InsertionPoint }
  /** Reusable steps. */
  | { shared: InsertionPoint };
