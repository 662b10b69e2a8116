import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../db/testLibrary';
import { messageFor } from '../errors';
import { writeWhole } from './files';

test('a file that cannot be written is named as the person named it', async () => {
  const path = join(testFolder(), 'gone', 'Guide.pdf');
  expect(await writeWhole(path, '').catch(messageFor)).toContain(`(${path})`);
});
