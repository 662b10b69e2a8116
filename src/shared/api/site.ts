import type { ExportFile } from '../export/job';
import { operations } from './operations';

interface SiteFinishInfo {
  name: string;
  guides: number;
}

/** Writes one website, file by file, under the token that its beginning answers. */
export interface SiteApi {
  begin(folder: string, name: string): Promise<string>;
  /** In a work folder, to be published to the online service. */
  beginHosted(name: string): Promise<string>;
  write(token: string, files: ExportFile[]): Promise<void>;
  /** Answers the path of the website's first page. */
  finish(token: string, info: SiteFinishInfo): Promise<string>;
  cancel(token: string): Promise<void>;
}

export const siteMethods = operations<SiteApi>()('begin', 'beginHosted', 'write', 'finish', 'cancel');
