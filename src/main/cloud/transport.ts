import { hash } from 'node:crypto';
import type { JsonObject } from '@shared/json';
import type { KeyStore } from '../ai/keys';
import { CloudError } from './cloudError';
import { KEY_BYTES } from './container';
import type { CloudService, ServiceCall } from './service';
import { getFile, type Pause, putFile, putStream } from './signedLinks';

/** The token's entry in the key store. */
export const SECRET = 'cloud-token';

export type Secrets = Pick<KeyStore, 'get' | 'set'>;

/** Authorised requests to the online service, and transfers through the links in its answers. */
export interface CloudTransport {
  /** An id that goes into `path` passes one of the checks in `ids.ts` first. */
  request(path: string, call?: ServiceCall): Promise<JsonObject>;
  upload(link: unknown, file: string, size: number): Promise<void>;
  uploadBytes(link: unknown, bytes: Uint8Array, signal: AbortSignal): Promise<void>;
  download(url: unknown, dest: string, size: unknown): Promise<void>;
  /** For one operation; never stored. */
  key(text: unknown): Buffer;
  /** A token is stored. */
  ready(): boolean;
  /** Another text for each token, empty without one; the service tells nothing else of whose it is. */
  account(): string;
}

export const notConnected = () => new CloudError('Connect Dovra Cloud in Settings → Integrations first.');

function dataKey(text: unknown): Buffer {
  const key = typeof text === 'string' ? Buffer.from(text, 'base64') : null;
  if (key?.length !== KEY_BYTES) throw new CloudError('Dovra Cloud sent a key Dovra can’t use.');
  return key;
}

export function createTransport(service: CloudService, secrets: Secrets, pause: Pause): CloudTransport {
  return {
    async request(path, call) {
      const token = secrets.get(SECRET);
      if (!token) throw notConnected();
      return service.send(token, path, call);
    },
    upload: (link, file, size) => putStream(link, file, size, pause),
    uploadBytes: (link, bytes, signal) => putFile(link, bytes, pause, signal),
    download: getFile,
    key: dataKey,
    ready: () => secrets.get(SECRET) !== null,
    account() {
      const token = secrets.get(SECRET);
      return token ? hash('sha256', token) : '';
    },
  };
}
