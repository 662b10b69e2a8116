import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, it } from 'vitest';
import type { CloudStandIn } from '../../../test/support/cloudService';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { TestInstallation } from '../../../test/support/cloudService/testInstallation';
import { DB_FILE } from '../db/database';

const NOTHING = { pushed: 0, pulled: 0, conflicts: 0 };

let service: CloudStandIn;
let old: TestInstallation;
let id: string;
/** Backups of the guide, by its title then. The cloud has Wednesday's. */
let backups: Record<'Monday' | 'Tuesday' | 'Wednesday', string>;

beforeEach(async () => {
  service = await testCloudService();
  old = new TestInstallation(service);
  const { guides, sync } = old.computer;
  id = guides.create({ title: 'Monday' }).id;
  const backUpAs = async (title: string) => {
    guides.update(id, { title });
    await sync.run();
    return old.backUp();
  };
  await sync.keep([id]);
  backups = {
    Monday: await old.backUp(),
    Tuesday: await backUpAs('Tuesday'),
    Wednesday: await backUpAs('Wednesday'),
  };
});

it.each([true, false])('asks before sync takes a restore back (synced in between: %s)', async (syncs) => {
  for (const backup of [backups.Monday, backups.Tuesday]) {
    await old.restore(backup);
    if (syncs) expect(await old.computer.sync.run()).toEqual({ ...NOTHING, conflicts: 1 });
  }
  expect(await old.computer.sync.run()).toEqual({ ...NOTHING, conflicts: 1 });
  expect(old.computer.titles()).toEqual(['Tuesday']);
});

it('goes on syncing a restored guide that the cloud has no newer revision of', async () => {
  const other = new TestInstallation(service).computer;
  await other.downloadAll();
  await old.restore(backups.Wednesday);
  expect(await old.computer.sync.run()).toEqual(NOTHING);
  other.rename(id, 'Thursday');
  await other.sync.run();
  expect(await old.computer.sync.run()).toEqual({ ...NOTHING, pulled: 1 });
});

it.each(['new computer', 'damaged library'])('brings in later work after a restore (%s)', async (place) => {
  const computer = place === 'new computer' ? new TestInstallation(service) : old;
  if (place === 'damaged library') {
    old.computer.library.db.close();
    writeFileSync(join(old.dataDir, DB_FILE), 'damaged');
  }
  await computer.restore(backups.Tuesday);
  expect(await computer.computer.sync.run()).toEqual({ ...NOTHING, pulled: 1 });
  expect(computer.computer.titles()).toEqual(['Wednesday']);
});
