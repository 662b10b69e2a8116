import { renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { flatten } from '@shared/steptree';
import { expect, it } from 'vitest';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { TestInstallation } from '../../../test/support/cloudService/testInstallation';
import { picker, seeds, unsteadily } from '../../../test/support/cloudService/unsteady';
import { ownOutcome, travelled, type UndoEntry } from '../../renderer/src/editor/undoEntry';
import type { Db } from '../db/database';
import { backupGuides } from '../transfer/backup/backupGuides';
import { backupWork } from '../transfer/backup/backupWork';
import { finishInterruptedRestore } from '../transfer/backup/fullRestore';
import { Importer } from '../transfer/importer';

/** All titles of steps in a library, also those of deleted steps and in versions. */
function titlesIn(db: Db): string[] {
  const versions = "SELECT value ->> '$.title' FROM guide_versions, json_each(data, '$.steps')";
  return db.prepare(`SELECT title FROM steps UNION ${versions}`).pluck().all() as string[];
}

interface Change extends UndoEntry {
  guideId: string;
}

const isEdit = (title: string) => title.startsWith('Edit');

class Installation extends TestInstallation {
  readonly edits: string[] = [];
  /** What was in the libraries that backups took the place of. */
  private readonly replaced: string[] = [];
  /** What is in each backup, by its path. */
  readonly backups = new Map<string, string[]>();
  /** By guide, what the person took back here. Only a decision may bring it here again. */
  readonly takenBack = new Map<string, Set<string>>();
  /** By guide that was deleted, the revision that it had: until that is here again, nothing tells a restore that it was. */
  readonly deleted = new Map<string, number>();
  /** What the person can undo and redo, with the guide. */
  readonly changes: Record<'undo' | 'redo', Change[]> = { undo: [], redo: [] };

  /** What persons wrote, in the order of the guide. */
  live(guideId: string): string[] {
    return this.titles(guideId).filter(isEdit);
  }

  titles(guideId: string): string[] {
    const { steps } = this.computer;
    return flatten(steps.treeItems(guideId)).map(({ id }) => steps.require(id).title);
  }

  private revisionOf(guideId: string): number {
    const { db } = this.computer.library;
    const known = "SELECT revision + (local_updated_at LIKE 'sent %') FROM guide_sync WHERE guide_id = ?";
    return (db.prepare(known).pluck().get(guideId) as number | undefined) ?? 0;
  }

  copiesIn(guideId: string): string[] {
    const links = this.computer.steps.list(guideId).flatMap(({ settings }) => settings.sharedFrom ?? []);
    return [...new Set(links.map(({ insertId }) => insertId))];
  }

  /** As the editor does it. */
  change(guideId: string, change: () => unknown): void {
    const state = () => this.computer.steps.snapshot(guideId, { text: true });
    const before = state();
    change();
    this.changes.undo.push({ guideId, label: '', before, after: ownOutcome(before, state()) });
    this.changes.redo = [];
  }

  travel(kind: 'undo' | 'redo'): void {
    const change = this.changes[kind].pop();
    if (!change) return;
    const { steps } = this.computer;
    const present = steps.snapshot(change.guideId, { text: true });
    const next = travelled(change, kind, present);
    if (!next) return;
    steps.applySnapshot(change.guideId, next);
    const [before, after] = kind === 'undo' ? [next, present] : [present, next];
    this.changes[kind === 'undo' ? 'redo' : 'undo'].push({ ...change, before, after });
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

  override async backUp(): Promise<string> {
    const path = await super.backUp();
    this.backups.set(path, titlesIn(this.computer.library.db));
    return path;
  }

  deleteBackup(path: string): void {
    rmSync(path);
    this.backups.delete(path);
  }

  async restoreAll(path: string, isCutOff: boolean): Promise<void> {
    for (const [id, revision] of this.deleted) if (this.revisionOf(id) >= revision) this.deleted.delete(id);
    this.replaced.push(...titlesIn(this.computer.library.db));
    await this.restore(path, () => {
      if (!isCutOff) return;
      // As a kill between the two moves leaves it.
      renameSync(this.dataDir, join(this.userData, 'data-restoring'));
      finishInterruptedRestore(this.userData, this.dataDir);
    });
    this.changes.undo = [];
    this.changes.redo = [];
  }

  /** Has the person delete a guide, with all that only it had, and bring it back from a backup. */
  async bringBack(path: string, guideId: string): Promise<void> {
    const { db, files, versions, guides } = this.computer.library;
    const before = new Set(titlesIn(db));
    this.deleted.set(guideId, Math.max(this.revisionOf(guideId), this.deleted.get(guideId) ?? 0));
    guides.delete([guideId]);
    const left = new Set(titlesIn(db));
    this.edits.splice(0, Infinity, ...this.edits.filter((title) => left.has(title) || !before.has(title)));
    for (const kind of ['undo', 'redo'] as const)
      this.changes[kind] = this.changes[kind].filter((change) => change.guideId !== guideId);
    const backup = backupGuides(path, backupWork, (key) => key.endsWith(guideId));
    const { imported } = await new Importer(db, files, versions).import(backup, {
      folderId: null,
      conflict: 'copy',
      keys: [`${path}#${guideId}`],
    });
    expect(imported).toMatchObject([{ guideId }]);
  }

  /** What is still somewhere on this computer, or was in a library that a restore replaced. */
  kept(): string[] {
    return [...titlesIn(this.computer.library.db), ...this.replaced, ...[...this.backups.values()].flat()];
  }
}

it.each(seeds(2))(
  'loses nothing and revives nothing through random restores, undo, reusable steps, passes and kills (seed %i)',
  { timeout: 180_000 },
  async (seed) => {
    const pick = picker(seed);
    const service = await testCloudService();
    const sides = [new Installation(service), new Installation(service)];
    const [a, b] = sides as [Installation, Installation];
    const ids = ['One', 'Two'].map((title) => a.computer.guides.create({ title }).id);
    const set = a.computer.guides.create({ title: 'Set' }).id;
    a.computer.guides.update(set, { settings: { reusable: true } });
    for (const title of ['Set 1', 'Set 2']) a.computer.steps.create(set, { title });
    await a.computer.sync.keep([set, ...ids]);
    expect((await b.computer.downloadAll()).sort()).toEqual([set, ...ids].sort());
    for (const side of sides) await side.backUp();

    let count = 0;
    function newTitle(side: Installation): string {
      const title = `Edit ${count++}`;
      side.edits.push(title);
      return title;
    }

    function edit(side: Installation): void {
      const { steps } = side.computer;
      const id = pick(ids);
      const beside = steps.list(id);
      steps.create(id, { title: newTitle(side), after: beside.length > 0 ? pick(beside).id : null });
    }

    /** Runs a while after each change and after the start. */
    function refreshCopies(side: Installation): void {
      const { shared, steps } = side.computer;
      const before = ids.map((id) => side.live(id));
      shared.sync();
      expect(ids.map((id) => side.live(id))).toEqual(before);
      const wanted = steps.list(set).map(({ title }) => title);
      for (const id of wanted.length > 0 ? ids : [])
        for (const copy of side.copiesIn(id)) {
          const linked = steps.list(id).filter(({ settings }) => settings.sharedFrom?.insertId === copy);
          expect(linked.map(({ title }) => title).sort()).toEqual(wanted.toSorted());
        }
    }

    function changeSet({ computer: { steps } }: Installation): void {
      const inSet = steps.list(set);
      pick([
        () => steps.create(set, { title: `Set ${crypto.randomUUID()}` }),
        () => inSet[0] && steps.update(pick(inSet).id, { title: `Set ${crypto.randomUUID()}` }),
        () => inSet[0] && steps.trash([pick(inSet).id]),
        () => steps.trash(inSet.map(({ id }) => id)),
        () => steps.restore(steps.listTrash(set).map(({ id }) => id)),
      ])();
    }

    function changeCopy(side: Installation, id: string): void {
      const { shared, steps } = side.computer;
      const linked = steps.list(id).filter(({ settings }) => settings.sharedFrom);
      const step = linked.length > 0 ? pick(linked) : null;
      const insertId = step?.settings.sharedFrom?.insertId ?? '';
      pick([
        () => side.change(id, () => shared.insert(set, id, null)),
        () => side.change(id, () => shared.remove(id, insertId)),
        () => side.change(id, () => shared.unlink(id, insertId)),
        () => {
          side.change(id, () => shared.unlink(id, insertId));
          if (step) steps.update(step.id, { title: newTitle(side) });
        },
      ])();
    }

    async function workWithSet(side: Installation, id: string): Promise<void> {
      for (let count = 0; count < 8; count += 1)
        await pick([
          () => changeSet(side),
          () => changeCopy(side, id),
          () => side.takeBack(ids, () => side.travel('undo')),
          () => side.takeBack(ids, () => side.travel('redo')),
          () => refreshCopies(side),
        ])();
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
        () => workWithSet(side, id),
        () => workWithSet(side, id),
        () => workWithSet(side, id),
        () => side.backUp(),
        () => side.backups.size > 2 && side.deleteBackup(backup),
        async () => {
          await side.takeBack(ids, () => side.restoreAll(backup, pick([true, false])));
          for (const id of side.deleted.keys()) side.takenBack.delete(id);
        },
        () => side.takeBack([id], () => side.bringBack(backup, id)),
      ])();
      for (const side of sides)
        for (const [id, titles] of side.takenBack)
          expect(side.live(id).filter((title) => titles.has(title))).toEqual([]);
    }
    for (const side of sides) expect(side.kept()).toEqual(expect.arrayContaining(side.edits));

    for (let time = 0; time < 6; time += 1)
      for (const side of sides) {
        const { sync } = side.computer;
        await sync.run();
        for (const { guideId, state } of (await sync.status()).guides)
          if (state === 'conflict') await sync.resolve(guideId, 'both');
        refreshCopies(side);
      }
    for (const id of [set, ...ids]) expect(a.titles(id)).toEqual(b.titles(id));
  },
);
