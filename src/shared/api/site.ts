import type { ExportFile } from '../export/job';
import type { SiteFinishInfo } from '../site/manifest';
import { operations } from './operations';

export interface SiteBeginning {
  token: string;
  /** The files that earlier exports left there. Those that are not written again go at the end. */
  earlier: string[];
}

/** Writes one website, file by file, under the token that its beginning answers. */
export interface SiteApi {
  begin(folder: string, name: string): Promise<SiteBeginning>;
  /** In a work folder, to be published to the online service. */
  beginHosted(name: string): Promise<string>;
  write(token: string, files: ExportFile[]): Promise<void>;
  /** Answers the path of the website's first page. */
  finish(token: string, info: SiteFinishInfo): Promise<string>;
  cancel(token: string): Promise<void>;
}

export const siteMethods = operations<SiteApi>()('begin', 'beginHosted', 'write', 'finish', 'cancel');
