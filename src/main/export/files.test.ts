import { copyFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../db/testLibrary';
import { messageFor } from '../errors';
import { replaceWhole, writeWhole } from './files';

test('a file that cannot be written is named as the person named it', async () => {
  const path = join(testFolder(), 'gone', 'Guide.pdf');
  expect(await writeWhole(path, '').catch(messageFor)).toContain(`(${path})`);
  // Not even root can write there.
  const video = '/sys/Video.mp4';
  const copied = replaceWhole(video, (beside) => copyFile('package.json', beside));
  expect(await copied.catch(messageFor)).toContain(`(${video})`);
});
