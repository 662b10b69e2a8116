import type { InsertionPoint } from './insertionPoint';

/** The dialogs of the editor page, of which one is open at a time. */
export type EditorDialog =
  | 'capture'
  | 'settings'
  | 'trash'
  | 'export'
  | 'approval'
  | 'health'
  | 'history'
  | 'refresh-review'
  | 'ai-steps'
  | 'ai-improve'
  | 'ai-summary'
  | 'ai-translate'
  /** The AI step writer for these steps instead of the selected ones. It replaces own titles only of `titlesOf`. */
  | { write: string[]; titlesOf?: string[] }
  /** Steps of another guide. */
  | { import: InsertionPoint }
  /** Reusable steps. */
  | { shared: InsertionPoint };
