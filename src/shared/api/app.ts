import type { Diagnostics, ProblemReport, ReportImage, ReportReceipt } from '../support';
import { operations } from './operations';

export interface AppApi {
  sendReport(report: ProblemReport, images: ReportImage[]): Promise<ReportReceipt>;
  diagnostics(): Promise<Diagnostics>;
  /** Answers the saved file's path, or null when cancelled. */
  saveReport(report: ProblemReport, images: ReportImage[]): Promise<string | null>;
  version(): Promise<string>;
  openDataFolder(): Promise<void>;
  /** Answers the queued guide files and empties the queue. */
  takeOpenFiles(): Promise<string[]>;
  openNotices(): Promise<void>;
}

export const appMethods = operations<AppApi>()(
  'sendReport',
  'diagnostics',
  'saveReport',
  'version',
  'openDataFolder',
  'takeOpenFiles',
  'openNotices',
);
