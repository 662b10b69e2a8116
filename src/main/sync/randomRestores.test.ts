import { readdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import type { CloudStandIn } from '../../../test/support/cloudService';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { TestComputer } from '../../../test/support/cloudService/testComputer';
import { picker, unsteadily } from '../../../test/support/cloudService/unsteady';
import { openForeign } from '../db/check';
import { DB_FILE, type Db } from '../db/database';
import { testFolder, testLibrary } from '../db/testLibrary';
import { writeBackup } from '../transfer/backup/backupFile';
import {
  applyPendingRestore,
  finishInterruptedRestore,
  requestRestore,
} from '../transfer/backup/fullRestore';
import { TestTransfer } from '../transfer/testTransfer';

/** All titles of steps in a library, also those of deleted steps and in versions. */
function titlesIn(db: Db): string[] {
  const versions = "SELECT value ->> '$.title' FROM guide_versions, json_each(data, '$.steps')";
  return db.prepare(`SELECT title FROM steps UNION ${versions}`).pluck().all() as string[];
}

/** An installation with backups, which can take the place of its library. */
class Installation {
  readonly edits: string[] = [];
  /** What is in each backup, by its path. */
  readonly backups = new Map<string, string[]>();
  /** By guide, what the person took back here. Only a decision may bring it here again. */
  readonly takenBack = new Map<string, Set<string>>();
  computer: TestComputer;
  private readonly userData = testFolder();
  private readonly dataDir = join(this.userData, 'data');

  constructor(private readonly service: CloudStandIn) {
    this.computer = this.open();
  }

  private open(): TestComputer {
    return new TestComputer(this.service, new TestTransfer(testLibrary(this.dataDir)));
  }

  live(guideId: string): string[] {
    return this.computer.steps.list(guideId).map(({ title }) => title);
  }

  /** Has the person change guides, and notes what that took away. */
  async takeBack(ids: readonly string[], change: () => unknown): Promise<void> {
    const before = ids.map((id) => this.live(id));
    await change();
    for (const [place, id] of ids.entries()) {
      const now = this.live(id);
      const gone = new Set([...(this.takenBack.get(id) ?? []), ...before[place]!]);
      this.takenBack.set(id, new Set([...gone].filter((title) => !now.includes(title))));
    }
  }

  async backUp(): Promise<void> {
    const path = join(this.userData, `${this.backups.size}-${Date.now()}.dovra-backup`);
    const source = { dataDir: this.dataDir, userData: this.userData, version: '1' };
    await writeBackup(path, source, { createdAt: '', auto: false });
    this.backups.set(path, titlesIn(this.computer.library.db));
  }

  deleteBackup(path: string): void {
    rmSync(path);
    this.backups.delete(path);
  }

  async restore(path: string, isCutOff: boolean): Promise<void> {
    this.computer.library.db.close();
    requestRestore(this.userData, path);
    expect((await applyPendingRestore(this.userData, this.dataDir)).failure).toBeNull();
    if (isCutOff) {
      // As a kill between the two moves leaves it.
      renameSync(this.dataDir, join(this.userData, 'data-restoring'));
      finishInterruptedRestore(this.userData, this.dataDir);
    }
    this.computer = this.open();
  }

  /** What is still somewhere on this computer. */
  kept(): string[] {
    const replaced = readdirSync(this.userData).filter((name) => name.startsWith('data-before-restore'));
    const inReplaced = replaced.flatMap((name) => {
      const db = openForeign(join(this.userData, name, DB_FILE));
      const titles = titlesIn(db);
      db.close();
      return titles;
    });
    return [...titlesIn(this.computer.library.db), ...inReplaced, ...[...this.backups.values()].flat()];
  }
}

it.each([1, 2])(
  'loses nothing and revives nothing through random restores, passes and kills (seed %i)',
  { timeout: 180_000 },
  async (seed) => {
    const pick = picker(seed);
    const service = await testCloudService();
    const sides = [new Installation(service), new Installation(service)];
    const [a, b] = sides as [Installation, Installation];
    const ids = ['One', 'Two'].map((title) => a.computer.guides.create({ title }).id);
    await a.computer.sync.keep(ids);
    expect((await b.computer.downloadAll()).sort()).toEqual(ids.toSorted());
    for (const side of sides) await side.backUp();

    function edit(side: Installation): void {
      const title = `Edit ${a.edits.length + b.edits.length}`;
      side.computer.steps.create(pick(ids), { title });
      side.edits.push(title);
    }

    /** A decision for one version of a guide may bring anything of it to both computers. */
    async function settle({ computer }: Installation): Promise<void> {
      const { guides } = await computer.sync.status();
      const conflict = guides.find(({ state }) => state === 'conflict');
      if (!conflict) return;
      for (const side of sides) side.takenBack.delete(conflict.guideId);
      await computer.sync.resolve(conflict.guideId, pick(['both', 'both', 'cloud', 'mine']));
    }

    for (let round = 0; round < 200; round += 1) {
      const side = pick(sides);
      const { steps } = side.computer;
      const id = pick(ids);
      const backup = pick([...side.backups.keys()]);
      const pass = () =>
        unsteadily(
          service,
          side.computer,
          pick,
          () => edit(side),
          () => side.computer.tick(),
        );
      await pick([
        () => edit(side),
        () => edit(side),
        pass,
        pass,
        pass,
        pass,
        () =>
          unsteadily(
            service,
            side.computer,
            pick,
            () => edit(side),
            () => settle(side),
          ),
        async () => {
          const before = steps.snapshot(id, { text: true });
          edit(side);
          await side.takeBack([id], () => steps.applySnapshot(id, before));
        },
        () => side.backUp(),
        () => side.backups.size > 2 && side.deleteBackup(backup),
        () => side.takeBack(ids, () => side.restore(backup, pick([true, false]))),
      ])();
      for (const side of sides)
        for (const [id, titles] of side.takenBack)
          expect(side.live(id).filter((title) => titles.has(title))).toEqual([]);
    }
    for (const side of sides) expect(side.kept()).toEqual(expect.arrayContaining(side.edits));

    for (let time = 0; time < 4; time += 1)
      for (const { computer } of sides) {
        await computer.sync.run();
        for (const { guideId, state } of (await computer.sync.status()).guides)
          if (state === 'conflict') await computer.sync.resolve(guideId, 'both');
      }
    for (const id of ids) expect(a.live(id)).toEqual(b.live(id));
  },
);
