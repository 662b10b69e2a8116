import { createHash } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { dirname, join, resolve, sep } from 'node:path';
import { type CloudPublishResult, cloudSiteName, type SiteDeployment } from '@shared/cloud';
import { numberOr, objectOrNull, objectsIn, parseJson, textOr } from '@shared/json';
import { pool } from '@shared/pool';
import { SITE_FORMAT, SITE_MANIFEST, type SiteManifestFile } from '@shared/site/manifest';
import { unlessAborted } from '../publish/http';
import { soonAfterCancel } from '../service/cancellableJobs';
import { CloudError, unreadable } from './cloudError';
import { pathId } from './ids';
import { PARALLEL } from './signedLinks';
import { type CloudTransport, notConnected } from './transport';

const isInside = (folder: string, path: string) => resolve(path).startsWith(resolve(folder) + sep);

async function readManifest(root: string): Promise<{ guides: number; files: SiteManifestFile[] }> {
  const manifest = objectOrNull(parseJson(await readFile(join(root, SITE_MANIFEST), 'utf8').catch(() => '')));
  if (manifest?.format !== SITE_FORMAT || !Array.isArray(manifest.files))
    throw new CloudError('The website wasn’t built completely. Try again.');
  const files = objectsIn(manifest.files).map(({ path, sha256, size }) => ({
    path: textOr(path, ''),
    sha256: textOr(sha256, ''),
    size: numberOr(size, -1),
  }));
  return { guides: numberOr(manifest.guides, 0), files };
}

/** The file's bytes, provided that they are the ones the manifest lists. */
async function readListed(
  root: string,
  { path, size, sha256 }: SiteManifestFile,
  signal: AbortSignal,
): Promise<Buffer> {
  const file = resolve(root, path);
  if (!isInside(root, file)) throw new CloudError('The website contains a file outside its folder.');
  const bytes = await readFile(file, { signal }).catch(() => null);
  signal.throwIfAborted();
  if (bytes?.length !== size || createHash('sha256').update(bytes).digest('hex') !== sha256)
    throw new CloudError(`${path} changed while publishing. Try again.`);
  return bytes;
}

/** By website. One that Cancel left behind would bring back an older website if it ended last. */
const switching = new Map<string, Promise<unknown>>();

async function deploy(
  transport: CloudTransport,
  name: string,
  root: string,
  signal: AbortSignal,
): Promise<CloudPublishResult> {
  const { guides, files } = await readManifest(root);
  for (const file of files) await readListed(root, file, signal);
  const byContent = new Map(files.toReversed().map((file) => [file.sha256, file]));

  const deployments = `/api/v1/sites/${name}/deployments`;
  const started = await transport.request(deployments, { method: 'POST', body: { files, guides }, signal });
  const id = pathId(started.id);
  const wanted = objectsIn(started.upload);
  await pool(wanted, PARALLEL, async (link) => {
    const file = byContent.get(textOr(link.sha256, ''));
    if (!file) throw new CloudError('Dovra Cloud asked for a file that isn’t part of this website.');
    await transport.uploadBytes(link, await readListed(root, file, signal), signal);
  });

  const finish = { method: 'POST', signal, commits: true };
  await unlessAborted(Promise.resolve(switching.get(name)), signal);
  const work = transport.request(`${deployments}/${id}/finish`, finish);
  switching.set(
    name,
    work.catch(() => {}),
  );
  const { url } = await soonAfterCancel(work, signal);
  if (typeof url !== 'string') throw unreadable();
  const bytes = files.reduce((sum, { size }) => sum + size, 0);
  return { url, uploaded: wanted.length, files: files.length, bytes };
}

/** Publishes a website that was built in the work folder, and removes it from there whatever happens. */
export async function deploySite(
  transport: CloudTransport,
  workDir: string,
  request: SiteDeployment,
  signal: AbortSignal,
): Promise<CloudPublishResult> {
  const name = cloudSiteName(textOr(request?.site, ''));
  if (!name) throw new CloudError('Choose a help center first.');
  if (!transport.ready()) throw notConnected();
  const root = dirname(resolve(textOr(request.index, '')));
  if (!isInside(workDir, root)) throw new CloudError('Dovra can only publish a website it just built.');
  try {
    return await deploy(transport, name, root, signal);
  } finally {
    await rm(root, { recursive: true, force: true });
  }
}
