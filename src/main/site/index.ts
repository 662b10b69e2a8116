import type { ExportFile } from '@shared/export/job';
import { unbuiltClass } from '../unbuilt';

export interface SiteWriter {
  begin(folder: string, name: string): { token: string; folder: string };
  write(token: string, files: ExportFile[]): void;
  finish(token: string, info: { name: string; guides: number }): { index: string };
  cancel(token: string): void;
}

export const SiteWriter = unbuiltClass<SiteWriter, []>();
