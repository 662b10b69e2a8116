import { createHash, randomUUID } from 'node:crypto';
import { extname } from 'node:path';
import type { SiteManifestFile } from '@shared/site/manifest';
import { Reply } from '../standInServer';
import type { CloudStandIn } from '.';
import { demand, demandFields, refuse } from './rules';
import type { StoredFile } from './storage';

export interface StoredSite {
  /** The published files by path; null until a deployment was finished. */
  live: Map<string, Buffer> | null;
  /** By SHA-256. */
  contents: Map<string, StoredFile>;
  deployments: Map<string, SiteManifestFile[]>;
}

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.css': 'text/css',
  '.js': 'text/javascript',
  '.svg': 'image/svg+xml',
};

/** Help centers and their deployments. What is published is served at `/hosted/<name>/`. */
export function serveSites(service: CloudStandIn): void {
  const { sites, storage } = service;
  const find = (name = '') => sites.get(name) ?? refuse(404, 'not_found', 'There is no such help center.');
  const record = (name: string) => ({
    name,
    url: `${service.origin}/hosted/${name}/`,
    live: find(name).live !== null,
    private: true,
    manage: `${service.origin}/sites/${name}`,
  });

  service.api('GET /sites', () => ({ sites: [...sites.keys()].map(record) }));

  service.api('POST /sites', ({ json }) => {
    demandFields(json, { name: 'string' });
    demand(/^(?=.{3,40}$)[a-z0-9]+(-[a-z0-9]+)*$/.test(json.name), 'name');
    if (sites.has(json.name)) refuse(409, 'taken', 'That name is taken.');
    sites.set(json.name, { live: null, contents: new Map(), deployments: new Map() });
    return record(json.name);
  });

  service.api('POST /sites/:name/deployments', ({ params, json }) => {
    demandFields(json, { files: 'list', guides: 'number' });
    const { contents, deployments } = find(params.name);
    const wanted = new Map<string, object>();
    for (const listed of json.files as SiteManifestFile[]) {
      demandFields({ ...listed }, { path: 'string', sha256: 'string', size: 'number' });
      const { path, sha256, size } = listed;
      demand(!/^\/|\\|(^|\/)\.\.(\/|$)/.test(path), 'path');
      const file: StoredFile = contents.get(sha256) ?? { size, sealed: false };
      contents.set(sha256, file);
      if (!file.path) wanted.set(sha256, { sha256, ...storage.uploadLink(file) });
    }
    const id = randomUUID();
    deployments.set(id, json.files);
    return { id, upload: [...wanted.values()] };
  });

  service.api('POST /sites/:name/deployments/:id/finish', ({ params }) => {
    const site = find(params.name);
    const files = site.deployments.get(params.id!);
    demand(files, 'deployment id');
    site.live = new Map(
      files.map(({ path, sha256 }) => {
        const file = site.contents.get(sha256);
        const bytes = file?.path && storage.read(file);
        demand(bytes && createHash('sha256').update(bytes).digest('hex') === sha256, `content of ${path}`);
        return [path, bytes];
      }),
    );
    return { url: record(params.name!).url };
  });

  service.route(/^GET \/hosted\/(?<name>[^/]+)\/(?<path>.*)$/, ({ params }) => {
    const path = params.path!.replace(/(^|\/)$/, '$1index.html');
    const bytes = find(params.name).live?.get(path) ?? refuse(404, 'not_found', 'There is no such page.');
    return new Reply(200, bytes, { 'content-type': TYPES[extname(path)] ?? 'application/octet-stream' });
  });
}
