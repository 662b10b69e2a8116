import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { readablePicture } from './readablePicture';

test('a photo is read the way up that pages show it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'photo-'));
  const photo = join(folder, 'photo.jpg');
  const lying = sharp({ create: { width: 60, height: 20, channels: 3, background: '#fff' } });
  await lying.jpeg().withMetadata({ orientation: 6 }).toFile(photo);
  await expect(readablePicture(photo)).resolves.toMatchObject({ width: 20, height: 60 });
  rmSync(folder, { recursive: true });
});
