import { randomUUID } from 'node:crypto';
import { createReadStream, createWriteStream, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { Reply, type RouteRequest, type StandInServer } from '../standInServer';
import { demand, refuse } from './rules';

/** A file that was announced; `path` is set once it has arrived. */
export interface StoredFile {
  size: number;
  /** Must be an encrypted container. */
  sealed: boolean;
  path?: string;
}

async function magicOf(path: string): Promise<string> {
  const file = await open(path);
  const { buffer } = await file.read(Buffer.alloc(8), 0, 8, 0).finally(() => file.close());
  return buffer.toString();
}

/** One-time links at `/storage/…`. Files stay on disk, so they may be large. */
export class Storage {
  private readonly folder = mkdtempSync(join(tmpdir(), 'cloud-stand-in-'));
  private readonly links = new Map<string, { method: string; file: StoredFile }>();

  constructor(private readonly server: StandInServer) {
    server.route('PUT /storage/:link', (request) => this.receive(request), { streamed: true });
    server.route('GET /storage/:link', (request) => {
      const { path, size } = this.fileOf(request);
      this.links.delete(request.params.link!);
      return new Reply(200, createReadStream(path!, { highWaterMark: 2 ** 20 }), {
        'content-length': String(size),
      });
    });
  }

  uploadLink(file: StoredFile) {
    return { url: this.link('PUT', file), method: 'PUT', headers: { 'x-storage-size': String(file.size) } };
  }

  downloadLink(file: StoredFile) {
    return { url: this.link('GET', file) };
  }

  read(file: StoredFile): Buffer {
    return readFileSync(file.path!);
  }

  remove(): void {
    rmSync(this.folder, { recursive: true, force: true });
  }

  private link(method: string, file: StoredFile): string {
    const id = randomUUID();
    this.links.set(id, { method, file });
    return `${this.server.origin}/storage/${id}`;
  }

  private fileOf({ method, params, headers }: RouteRequest): StoredFile {
    demand(!headers.authorization && !headers['x-dovra-device'], 'account headers sent to the storage');
    const link = this.links.get(params.link!);
    return link?.method === method ? link.file : refuse(403, 'link', 'This link was used up.');
  }

  private async receive(request: RouteRequest): Promise<void> {
    const file = this.fileOf(request);
    const size = String(file.size);
    demand(
      request.headers['content-length'] === size && request.headers['x-storage-size'] === size,
      'signed headers',
    );
    const path = join(this.folder, randomUUID());
    await pipeline(request.stream, createWriteStream(path, { highWaterMark: 2 ** 22 }));
    demand(!file.sealed || (await magicOf(path)) === 'DOVRABK1', 'not encrypted');
    file.path = path;
    this.links.delete(request.params.link!);
  }
}
