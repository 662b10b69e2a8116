import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { manifest, xdgFolder } from '../paths';
import type { SafeStorage } from '../types';
import { keyringValue } from './keyring';

const KEY_BYTES = 32;
const IV_BYTES = 12;
const TAG_BYTES = 16;
/** How long a start waits for the keyring; a person may still be typing its password. */
const KEYRING_MS = 1000;

/** The first byte of a ciphertext tells which key it was made with. */
const IN_FILE = 1;
const IN_KEYRING = 2;
const keys = new Map<number, Buffer>();

/** Fetches the account's key: from the keyring, else from a file that only the account can read. */
export async function openSafeStorage(): Promise<void> {
  const keyring = keyringValue(() => randomBytes(KEY_BYTES)).then(
    (key) => key && keys.set(IN_KEYRING, key),
    // Many desktops have no keyring.
    () => {},
  );
  await Promise.race([keyring, new Promise((resolve) => setTimeout(resolve, KEYRING_MS).unref())]);
  try {
    keys.set(IN_FILE, readKeyFile(!keys.has(IN_KEYRING)));
  } catch (error) {
    if (keys.size === 0) console.error('[platform] No key to keep secrets with', error);
  }
}

/** The key file lies outside the user-data folder, so a copy of that folder gives no secrets away. */
function readKeyFile(create: boolean): Buffer {
  const folder = join(xdgFolder('XDG_DATA_HOME', '.local/share'), manifest.name);
  const file = join(folder, 'storage.key');
  if (create) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const fresh = `${file}.${process.pid}`;
    writeFileSync(fresh, randomBytes(KEY_BYTES), { mode: 0o600 });
    try {
      linkSync(fresh, file);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    } finally {
      rmSync(fresh);
    }
  }
  return readFileSync(file);
}

export const safeStorage: SafeStorage = {
  isEncryptionAvailable: () => keys.size > 0,

  encryptString(text) {
    const kind = keys.has(IN_KEYRING) ? IN_KEYRING : IN_FILE;
    const key = keys.get(kind);
    if (!key) throw new Error('Secrets cannot be encrypted on this account');
    const iv = randomBytes(IV_BYTES);
    const cipher = createCipheriv('aes-256-gcm', key, iv);
    const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return Buffer.concat([Buffer.of(kind), iv, cipher.getAuthTag(), body]);
  },

  decryptString(bytes) {
    const key = keys.get(bytes[0] ?? 0);
    if (!key) throw new Error('This secret was encrypted on another account');
    const body = 1 + IV_BYTES + TAG_BYTES;
    const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(1, 1 + IV_BYTES), {
      authTagLength: TAG_BYTES,
    });
    decipher.setAuthTag(bytes.subarray(1 + IV_BYTES, body));
    return decipher.update(bytes.subarray(body), undefined, 'utf8') + decipher.final('utf8');
  },
};
