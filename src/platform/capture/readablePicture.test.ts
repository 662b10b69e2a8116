import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { readablePicture } from './readablePicture';

test.each([
  ['jpeg', { width: 20, height: 60 }],
  ['webp', { width: 60, height: 20 }],
] as const)('a photo in %s is read the way up that pages show it', async (format, size) => {
  const folder = mkdtempSync(join(tmpdir(), 'photo-'));
  const photo = join(folder, 'photo');
  const lying = sharp({ create: { width: 60, height: 20, channels: 3, background: '#fff' } });
  await lying.toFormat(format).withMetadata({ orientation: 6 }).toFile(photo);
  await expect(readablePicture(photo)).resolves.toMatchObject(size);
  rmSync(folder, { recursive: true });
});
