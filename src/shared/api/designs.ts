import type { DocumentTemplate } from '../export/template';
import { operations } from './operations';

export interface DesignsApi {
  /** The built-in designs, then the person's own by name. */
  list(): Promise<DocumentTemplate[]>;
  /** The answer carries the id to use from then on. */
  save(design: DocumentTemplate): Promise<DocumentTemplate>;
  delete(id: string): Promise<void>;
  /** Takes the text of a design file. */
  import(text: string): Promise<DocumentTemplate>;
  /** Answers the saved file's path, or null when cancelled. */
  saveFile(id: string): Promise<string | null>;
}

export const designsMethods = operations<DesignsApi>()('list', 'save', 'delete', 'import', 'saveFile');
