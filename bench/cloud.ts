import { createCipheriv, createDecipheriv, randomBytes, randomUUID } from 'node:crypto';
import { createReadStream, createWriteStream, mkdtempSync, rmSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { type IncomingMessage, request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { createCloudApi } from '../src/main/cloud';
import { decryptFile, encryptedSize, encryptFile } from '../src/main/cloud/container';
import { DB_FILE, openDatabase } from '../src/main/db/database';
import { GuideRepo } from '../src/main/db/guides';
import { migrate } from '../src/main/db/migrations';
import { StepRepo } from '../src/main/db/steps';
import { VersionRepo } from '../src/main/db/versions';
import { GuideFiles } from '../src/main/library/files';
import { createSyncApi } from '../src/main/sync';
import { CloudStandIn } from '../test/support/cloudService';
import { printTable } from './lib/compare';

const MIB = 2 ** 20;
const SIZE = 1024 * MIB;
const GUIDES = 500;

const folder = mkdtempSync(join(tmpdir(), 'dovra-bench-'));
const at = (name: string) => join(folder, name);
const read = (name: string) => createReadStream(at(name), { highWaterMark: MIB });
const write = (name: string) => createWriteStream(at(name), { highWaterMark: 4 * MIB });

/** It runs in this process, so pauses and memory include its share. */
const service = await new CloudStandIn().start();
const { transport } = createCloudApi({
  address: service.origin,
  device: { id: randomUUID(), name: 'bench' },
  secrets: { get: () => service.token, set() {} },
  workDir: folder,
  open: async () => {},
  computer: 'bench',
  backups: { folder: () => folder, find: () => null, adopt() {} },
  version: '1',
  autoEnabled: () => false,
});

try {
  printTable(await backupRows());
  console.log(await syncPass());
} finally {
  await service.close();
  rmSync(folder, { recursive: true });
}

async function measure(work: () => Promise<unknown>) {
  const delay = monitorEventLoopDelay({ resolution: 1 });
  let memory = 0;
  const sampler = setInterval(() => {
    memory = Math.max(memory, process.memoryUsage.rss());
  }, 20);
  delay.enable();
  const start = performance.now();
  await work();
  const ms = performance.now() - start;
  delay.disable();
  clearInterval(sampler);
  return { ms, pause: delay.max / 1e6, memory };
}

async function row(name: string, app: () => Promise<unknown>, bare: () => Promise<unknown>) {
  const [own, reference] = [await measure(app), await measure(bare)];
  return {
    '1 GB backup': name,
    'app (ms)': own.ms.toFixed(0),
    'bare (ms)': reference.ms.toFixed(0),
    ratio: (own.ms / reference.ms).toFixed(2),
    'longest pause (ms)': own.pause.toFixed(0),
    'peak memory (MB)': (own.memory / MIB).toFixed(0),
  };
}

function bareRequest(url: string, options = {}, body?: Readable): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const outgoing = request(url, options, resolve).on('error', reject);
    if (body) body.pipe(outgoing);
    else outgoing.end();
  });
}

async function backupRows() {
  const [key, iv] = [randomBytes(32), randomBytes(12)];
  await writeFile(at('backup'), Array(SIZE / MIB).fill(randomBytes(MIB)));
  const { storage } = service;
  const stored = { size: encryptedSize(SIZE), sealed: true };
  const cipher = createCipheriv('aes-256-gcm', key, iv);
  const remove = (...names: string[]) => {
    for (const name of names) rmSync(at(name));
  };

  const seal = await row(
    'Seal',
    () => encryptFile(at('backup'), at('sealed'), key),
    () => pipeline(read('backup'), cipher, write('bare sealed')),
  );
  remove('backup');
  const open = await row(
    'Open',
    () => decryptFile(at('sealed'), at('opened'), key),
    () =>
      pipeline(
        read('bare sealed'),
        createDecipheriv('aes-256-gcm', key, iv).setAuthTag(cipher.getAuthTag()),
        write('bare opened'),
      ),
  );
  remove('opened', 'bare opened', 'bare sealed');
  const upload = await row(
    'Upload',
    () => transport.upload(storage.uploadLink(stored), at('sealed'), stored.size),
    async () => {
      const { url, method, headers } = storage.uploadLink(stored);
      (
        await bareRequest(
          url,
          { method, headers: { ...headers, 'content-length': stored.size } },
          read('sealed'),
        )
      ).resume();
    },
  );
  remove('sealed');
  const download = await row(
    'Download',
    () => transport.download(storage.downloadLink(stored).url, at('copy'), stored.size),
    async () => pipeline(await bareRequest(storage.downloadLink(stored).url), write('bare copy')),
  );
  return [seal, upload, download, open];
}

async function syncPass(): Promise<string> {
  const db = openDatabase(at(DB_FILE));
  migrate(db);
  const guides = new GuideRepo(db);
  const { api } = createSyncApi({
    db,
    files: new GuideFiles(at('guides')),
    versions: new VersionRepo(db, guides, new StepRepo(db)),
    transport,
    duplicateGuide: (id) => guides.duplicate(id).id,
    version: '1',
    computer: 'bench',
    async scanned() {},
    followSets: () => 0,
    autoEnabled: () => true,
    takingPictures: () => false,
    changed() {},
  });
  await api.keep(Array.from({ length: GUIDES }, (_, index) => guides.create({ title: `Guide ${index}` }).id));
  service.requests.length = 0;
  const { ms } = await measure(async () => api.run());
  db.close();
  return `A sync pass over ${GUIDES} unchanged guides: ${ms.toFixed(1)} ms, requests sent: ${service.requests.length}`;
}
