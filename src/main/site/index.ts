import { createHash, randomUUID } from 'node:crypto';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { SiteBeginning } from '@shared/api/site';
import type { ExportFile } from '@shared/export/job';
import {
  SITE_FORMAT,
  SITE_HOME,
  SITE_MANIFEST,
  SITE_UNFINISHED,
  type SiteFinishInfo,
  type SiteManifest,
  type SiteManifestFile,
} from '@shared/site/manifest';
import { replaceFile } from '../atomic';
import { PlainError } from '../errors';
import { safeFileName, safeRelative } from '../export/names';
import { holdsForeignSite, listedFiles, noteUnfinished, removeStale, unfinishedFiles } from './siteFolder';

interface SiteJob {
  root: string;
  /** What earlier exports have left in the folder, finished or not. */
  earlier: string[];
  /** What this export has written, by path. */
  files: Map<string, SiteManifestFile>;
}

/** Writes websites for the pages, batch by batch. All calls are synchronous, so no two interleave. */
export class SiteWriter {
  private readonly jobs = new Map<string, SiteJob>();

  begin(dir: string, name: string): SiteBeginning {
    const root = join(dir, safeFileName(name));
    if (holdsForeignSite(root))
      throw new PlainError(`“${root}” already has a website that Dovra didn’t make. Choose another folder.`);
    mkdirSync(root, { recursive: true });
    const token = randomUUID();
    const earlier = [...listedFiles(root), ...unfinishedFiles(root)];
    this.jobs.set(token, { root, earlier, files: new Map() });
    return { token, earlier };
  }

  /** Only for the application's own work folder: removes whatever an earlier build left of this site. */
  beginEmpty(dir: string, name: string): SiteBeginning {
    rmSync(join(dir, safeFileName(name)), { recursive: true, force: true });
    return this.begin(dir, name);
  }

  write(token: string, files: readonly ExportFile[]): void {
    const job = this.require(token);
    for (const file of files) {
      const path = safeRelative(file.path);
      const bytes = typeof file.data === 'string' ? Buffer.from(file.data) : file.data;
      const target = join(job.root, path);
      mkdirSync(dirname(target), { recursive: true });
      noteUnfinished(job.root, path);
      // A home page cut off before its generator tag would pass for someone else's.
      (path === SITE_HOME ? replaceFile : writeFileSync)(target, bytes);
      job.files.set(path, {
        path,
        size: bytes.length,
        sha256: createHash('sha256').update(bytes).digest('hex'),
      });
    }
  }

  finish(token: string, { name, guides }: SiteFinishInfo): { index: string; manifest: SiteManifest } {
    const { root, earlier, files } = this.require(token);
    this.jobs.delete(token);
    removeStale(root, earlier, files);
    const manifest: SiteManifest = {
      format: SITE_FORMAT,
      version: 1,
      name,
      generatedAt: new Date().toISOString(),
      guides,
      files: [...files.values()].sort((a, b) => a.path.localeCompare(b.path)),
    };
    replaceFile(join(root, SITE_MANIFEST), JSON.stringify(manifest, null, 2));
    rmSync(join(root, SITE_UNFINISHED), { force: true });
    return { index: join(root, SITE_HOME), manifest };
  }

  /** What was written stays until the next export, and so does the earlier manifest. */
  cancel(token: string): void {
    this.jobs.delete(token);
  }

  private require(token: string): SiteJob {
    const job = this.jobs.get(token);
    if (!job) throw new PlainError('This website export was already finished or cancelled');
    return job;
  }
}
