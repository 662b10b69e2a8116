import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import {
  existsSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Cipher, KeyStore } from './keys';

/** One account's secure storage. */
function account(available = true): Cipher {
  const key = randomBytes(32);
  return {
    available: () => available,
    encrypt(text) {
      const iv = randomBytes(12);
      const cipher = createCipheriv('aes-256-gcm', key, iv);
      const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([iv, cipher.getAuthTag(), body]);
    },
    decrypt(bytes) {
      const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, 12));
      decipher.setAuthTag(bytes.subarray(12, 28));
      return Buffer.concat([decipher.update(bytes.subarray(28)), decipher.final()]).toString('utf8');
    },
  };
}

let folder: string;
let file: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dovra-keys-'));
  file = join(folder, 'new', 'keys.json');
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

it('keeps trimmed secrets that only the same account reads', () => {
  const cipher = account();
  const store = new KeyStore(file, cipher);
  expect(store.get('openai')).toBeNull();
  store.set('openai', '  sk-one ');
  store.set('notion', 'secret-two');
  expect(store.get('openai')).toBe('sk-one');
  expect(readFileSync(file, 'utf8')).not.toMatch(/sk-one|secret-two/);
  expect(new KeyStore(file, cipher).get('notion')).toBe('secret-two');
  expect(new KeyStore(file, account()).has('notion')).toBe(false);

  store.set('openai', '  ');
  store.set('never-there', null);
  expect([store.has('openai'), store.has('notion')]).toEqual([false, true]);
});

it('refuses to keep what cannot be encrypted, and still forgets', () => {
  const cipher = account();
  new KeyStore(file, cipher).set('a', 'one');
  const before = readFileSync(file, 'utf8');
  const store = new KeyStore(file, { ...cipher, available: () => false });
  expect(() => store.set('b', 'two')).toThrow(
    "Windows can't encrypt the key on this account, so it wasn't saved",
  );
  expect(readFileSync(file, 'utf8')).toBe(before);
  store.set('a', null);
  expect(store.has('a')).toBe(false);
});

it('sees a file that was replaced from outside', () => {
  const cipher = account();
  const store = new KeyStore(file, cipher);
  store.set('a', 'first');
  expect(store.get('a')).toBe('first');
  new KeyStore(file, cipher).set('a', 'second, and longer');
  expect(store.get('a')).toBe('second, and longer');
  rmSync(file);
  expect(store.has('a')).toBe(false);
});

it('never writes over secrets that it could not read', () => {
  const store = new KeyStore(file, account());
  store.set('a', 'one');
  const away = `${file}.away`;
  renameSync(file, away);
  // It exists and could be replaced, but reading it fails.
  symlinkSync(folder, file);
  expect(store.get('a')).toBeNull();
  expect(() => store.set('b', 'two')).toThrow();
  renameSync(away, file);
  expect(store.get('a')).toBe('one');

  writeFileSync(file, '{"a": "dama');
  store.set('b', 'two');
  expect(store.get('b')).toBe('two');
  expect(readFileSync(`${file}.damaged`, 'utf8')).toBe('{"a": "dama');
  expect(existsSync(`${file}.tmp`)).toBe(false);
});
