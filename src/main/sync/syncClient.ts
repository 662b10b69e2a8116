import type { ConflictChoice, SyncResult, SyncRevision, SyncState, SyncStatus } from '@shared/cloud/sync';
import { textOr, textsIn } from '@shared/json';
import { pool } from '@shared/pool';
import type { StepCopies } from '@shared/stepLinks';
import { Turns } from '@shared/turns';
import { CloudError, hasCode } from '../cloud/cloudError';
import { cloudId } from '../cloud/ids';
import { PARALLEL } from '../cloud/signedLinks';
import { mergeHidden, onStep } from '../db/hidden';
import { StepTable } from '../db/stepTable';
import { type SyncLink, SyncLinks } from '../db/syncLinks';
import { stateOf, unmarkRestored } from '../db/syncState';
import type { VersionRepo } from '../db/versions';
import { messageFor, PlainError } from '../errors';
import { Importer } from '../transfer/importer';
import { GUIDES, guidePath, readList, readRevisions, type SyncList } from './answers';
import { badgesOf, describe } from './describe';
import { Puller, staysUnreadable } from './pull';
import { type PushUses, push } from './push';

export interface SyncUses extends PushUses {
  versions: VersionRepo;
  /** Returns the copy's id. */
  duplicateGuide: (id: string) => string;
  autoEnabled: () => boolean;
  /** Whether screenshots are being taken for the guide: what takes them knows its steps by their ids. */
  takingPictures: (guideId: string) => boolean;
  changed: () => void;
}

/** The guide was edited after its pull was decided; nothing was replaced. */
class Changed extends Error {}

/** Keeps chosen guides in step with the service. All work with the service runs on one serial queue. */
export class SyncClient {
  private readonly queue = new Turns();
  private readonly links: SyncLinks;
  private readonly pull: Puller;
  /** Passes that run or wait. */
  private passes = 0;
  private running = false;
  private lastRunAt: string | null = null;
  private lastError: string | null = null;
  /** Titles of guides that were removed from the cloud elsewhere, until a status reports them. */
  private removed: string[] = [];
  private list: SyncList | null = null;
  private held: string | null = null;
  /** What both sides of each conflict were when they differed. */
  private readonly differed = new Map<string, string>();
  /** The ids of the guides that revisions were made of, or empty texts for those that cannot be read. */
  private readonly madeOf = new Map<string, string>();

  constructor(private readonly uses: SyncUses) {
    this.links = new SyncLinks(uses.db, () => uses.transport.account());
    const importer = new Importer(uses.db, uses.files, uses.versions);
    this.pull = new Puller(uses.db, uses.transport, importer, this.links, uses.changed);
  }

  async status(): Promise<SyncStatus> {
    const { running, lastRunAt, lastError } = this;
    const now = {
      ready: this.uses.transport.ready(),
      auto: this.uses.autoEnabled(),
      running,
      lastRunAt,
      lastError,
      listed: false,
    };
    const empty = { ...now, guides: [], cloudOnly: [], removed: [], usedBytes: 0, limitBytes: null };
    if (!now.ready) return empty;
    return this.queued(async () => {
      const list = await this.refresh();
      const { usedBytes, limitBytes } = list;
      return {
        ...now,
        listed: true,
        ...describe(list, this.links.all()),
        removed: this.removed.splice(0),
        usedBytes,
        limitBytes,
      };
    }).catch((error) => ({ ...empty, lastError: messageFor(error) }));
  }

  badges(): Record<string, SyncState> {
    const connected = this.uses.transport.account();
    return badgesOf(
      this.list,
      this.links.all().filter(({ account }) => !connected || !account || account === connected),
    );
  }

  hold(guideId: string | null): void {
    this.held = guideId;
  }

  /** A failure stays in the status. */
  async tick(): Promise<void> {
    if (this.passes === 0 && this.uses.autoEnabled() && this.uses.transport.ready())
      await this.run().catch(() => {});
  }

  async learnAccount(): Promise<void> {
    await this.queued(() => this.refresh()).catch(() => {});
  }

  run(): Promise<SyncResult> {
    this.passes += 1;
    return this.queued(async () => {
      this.running = true;
      this.lastError = null;
      try {
        const result = await this.pass();
        this.lastRunAt = new Date().toISOString();
        return result;
      } catch (error) {
        this.lastError = messageFor(error);
        throw error;
      } finally {
        this.running = false;
        this.passes -= 1;
      }
    });
  }

  keep(guideIds: string[]): Promise<SyncResult> {
    return this.queued(async () => {
      let pushed = 0;
      let search: Promise<ReadonlyMap<string, unknown>> | undefined;
      const problems: string[] = [];
      const wanted = textsIn(guideIds);
      for (const guideId of wanted) {
        try {
          if (await this.isKept(guideId)) continue;
          search ??= this.linkAgain(wanted);
          const unread = await search;
          if (await this.isKept(guideId)) continue;
          const { title = '' } = this.links.guide(guideId) ?? {};
          if (unread.has(title)) throw unread.get(title);
          await push(this.uses, this.links, guideId);
          pushed += 1;
        } catch (error) {
          problems.push(`${this.links.guide(guideId)?.title ?? 'A guide'}: ${messageFor(error)}`);
        }
      }
      const [first] = problems;
      if (!first) return { pushed, pulled: 0, conflicts: 0 };
      throw new CloudError(
        problems.length > 1 ? `${problems.length} guides couldn’t be uploaded. ${first}` : first,
      );
    });
  }

  stop(guideId: string, removeFromCloud: boolean): Promise<void> {
    return this.queued(async () => {
      const link = this.links.get(textOr(guideId, ''));
      if (!link) return;
      if (removeFromCloud === true) await this.deleteCloudGuide(link.cloudId);
      this.links.remove(guideId);
    });
  }

  /** A cloud guide that is here already is not added a second time. */
  download(id: string): Promise<string> {
    return this.queued(async () => {
      const known = this.links.ofCloudGuide(cloudId(id));
      if (known) return known.guideId;
      const guideId = await this.pull.link(id);
      // Copies of reusable steps may have waited for them.
      this.uses.followSets();
      return guideId;
    });
  }

  discard(id: string): Promise<void> {
    return this.queued(() => this.deleteCloudGuide(id));
  }

  resolve(guideId: string, choice: ConflictChoice): Promise<void> {
    return this.queued(async () => {
      const link = this.requireLink(guideId);
      const inCloud = (await this.refresh()).guides.get(link.cloudId);
      if (!inCloud)
        throw new CloudError(
          'This guide was removed from Dovra Cloud on another computer. It stays here, no longer synced.',
        );
      if (choice === 'mine') {
        this.pull.hideAsIn(link, await this.pull.packageOf(link.cloudId));
        return this.push(link, inCloud.revision);
      }
      if (choice === 'both') return this.keepBoth(link);
      return this.pull.into(link);
    });
  }

  /** The copy comes to be only together with what replaces the guide. */
  private async keepBoth(link: SyncLink): Promise<void> {
    const { db } = this.uses;
    let copy = '';
    let copies: StepCopies = new Map();
    const before = () => {
      copy = this.uses.duplicateGuide(link.guideId);
      const [steps, copied] = [link.guideId, copy].map((id) => new StepTable(db).treeItems(id));
      copies = new Map(steps!.map(({ id }, place) => [id, copied![place]!.id]));
    };
    try {
      await this.pull.into(link, { before });
      // Each step of the copy hides what its original does now.
      for (const [id, copyId] of copies)
        for (const on of onStep(db, id)) mergeHidden(db, { ...on, stepId: copyId, guideId: copy });
      for (const copyId of copies.values()) new StepTable(db).showBlurs(copyId);
      this.uses.changed();
    } catch (error) {
      if (copy && !this.links.guide(copy)) this.uses.files.removeGuide(copy);
      throw error;
    }
  }

  history(guideId: string): Promise<SyncRevision[]> {
    return this.queued(() => this.revisions(this.requireLink(guideId)));
  }

  restore(guideId: string, revision: number): Promise<void> {
    return this.queued(() => {
      const link = this.requireLink(guideId);
      if (!Number.isSafeInteger(revision) || revision < 1)
        throw new PlainError('Choose a version to restore.');
      return this.pull.into(link, { restore: revision });
    });
  }

  private queued<T>(work: () => T | Promise<T>): Promise<T> {
    return this.queue.run('sync', work);
  }

  /** Brings in what is newer in the cloud first, and sends afterwards what is newer here. */
  private async pass(): Promise<SyncResult> {
    const { guides } = await this.refresh();
    const result = { pushed: 0, pulled: 0, conflicts: 0 };
    const inEach = async (work: (link: SyncLink, revision: number) => Promise<void>) => {
      for (const { guideId } of this.links.all()) {
        const link = this.links.get(guideId);
        const inCloud = link && guides.get(link.cloudId);
        if (!inCloud) continue;
        try {
          await work(link, inCloud.revision);
        } catch (error) {
          if (hasCode(error, 'conflict')) result.conflicts += 1;
          else if (!(error instanceof Changed)) this.lastError = messageFor(error);
        }
      }
    };
    await inEach(async (link, revision) => {
      const state = stateOf(link, revision);
      if (state === 'conflict' && !(await this.settle(link, revision))) result.conflicts += 1;
      if (state !== 'cloud') return;
      await this.pull.into(link, { check: () => this.assertUntouched(link) });
      result.pulled += 1;
    });
    // Guides show the sets as these are by now.
    this.uses.followSets();
    await inEach(async (link, revision) => {
      if (stateOf(link, revision) !== 'local') return;
      await this.push(link, Math.max(link.revision, revision));
      result.pushed += 1;
    });
    return result;
  }

  /**
   * Answers whether a conflict is none. There is nothing to choose when the same was done here and on another computer, or
   * when that has only followed its reusable steps since.
   */
  private async settle(link: SyncLink, revision: number): Promise<boolean> {
    const sides = `${revision} ${link.updatedAt}`;
    if (this.differed.get(link.guideId) === sides) return false;
    try {
      const pkg = await this.pull.packageOf(link.cloudId, revision);
      if (this.pull.settle(link, revision, pkg)) return true;
      const { guideId, cloudId, local } = link;
      if (local.is !== 'unrelated' && pkg.edited && pkg.edited <= link.revision) {
        this.pull.hideAsIn(link, pkg);
        this.links.saveLink(guideId, cloudId, revision, { is: 'edited' });
        return true;
      }
      this.differed.set(guideId, sides);
    } catch {
      // Without an answer it stays a conflict until the next pass.
    }
    return false;
  }

  /** Unsaved input counts as an edit too: once saved, it would overwrite what the pull brought. */
  private assertUntouched({ guideId }: SyncLink): void {
    const link = this.links.get(guideId);
    const isEdited = link && stateOf(link, Number.POSITIVE_INFINITY) === 'conflict';
    if (isEdited || this.isBusy(guideId)) throw new Changed();
  }

  private isBusy(guideId: string): boolean {
    return this.held === guideId || this.uses.takingPictures(guideId);
  }

  /** Fetches the list and unlinks the guides that were removed from it. Those of another account stay linked. */
  private async refresh(): Promise<SyncList> {
    const { transport } = this.uses;
    const account = transport.account();
    const list = readList(await transport.request(GUIDES));
    this.list = list;
    this.links.sawIn(account, list.guides.keys());
    for (const link of this.links.all()) {
      const { cloudId } = link;
      const inCloud = list.guides.get(cloudId);
      // Without an answer it stays a conflict until the next list.
      if (inCloud && inCloud.revision > link.revision) await this.settleUpload(link).catch(() => {});
      else if (inCloud && link.local.is === 'restored') unmarkRestored(this.uses.db, link.guideId);
      if (inCloud) continue;
      if (list.deleted.has(cloudId) || link.account === account) this.dropRemoved(link);
    }
    return list;
  }

  /** In this account: one that another account keeps can be kept here instead. */
  private async isKept(guideId: string): Promise<boolean> {
    const link = this.links.get(guideId);
    if (!link) return false;
    const isKnown = link.revision > 0 && link.account === this.uses.transport.account();
    return isKnown || (await this.refresh()).guides.has(link.cloudId);
  }

  /**
   * Links those of the guides that the cloud has already, such as after a backup was restored from before they were kept
   * there. Only cloud guides of the same title are read, and each once, as reading all takes long. Answers why some could not
   * be read yet, by their titles.
   */
  private async linkAgain(guideIds: readonly string[]): Promise<ReadonlyMap<string, unknown>> {
    const list = await this.refresh();
    const isLinked = (id: string) => list.guides.has(this.links.get(id)?.cloudId ?? '');
    const wanted = new Set(guideIds.filter((id) => !isLinked(id)));
    const titles = new Set([...wanted].map((id) => this.links.guide(id)?.title));
    const { cloudOnly } = describe(list, this.links.all());
    const unread = new Map<string, unknown>();
    const alike = cloudOnly.filter(({ id, title, revision }) => {
      const guideId = this.madeOf.get(`${id} ${revision}`);
      return titles.has(title) && (guideId === undefined || wanted.has(guideId));
    });
    await pool(alike, PARALLEL, async ({ id, title, revision }) => {
      try {
        this.madeOf.set(`${id} ${revision}`, await this.pull.linkOneOf(wanted, id));
      } catch (error) {
        if (staysUnreadable(error)) this.madeOf.set(`${id} ${revision}`, '');
        else unread.set(title, error);
      }
    });
    return unread;
  }

  /** Finds the revision of an upload whose answer was lost: it would pass for one of another computer. */
  private async settleUpload(link: SyncLink): Promise<void> {
    const { guideId, cloudId, local } = link;
    if (local.is !== 'sent') return;
    for (const { revision } of await this.revisions(link)) {
      if (revision <= link.revision) continue;
      const pkg = await this.pull.packageOf(cloudId, revision);
      if (pkg.guide.updatedAt !== local.time) continue;
      this.links.saveLink(guideId, cloudId, revision, { ...local, is: 'inStep' }, pkg.edited);
      return;
    }
    this.links.saveLink(guideId, cloudId, link.revision, { is: 'edited' });
  }

  private async revisions({ cloudId, revision }: SyncLink): Promise<SyncRevision[]> {
    return readRevisions(await this.uses.transport.request(`${guidePath(cloudId)}/revisions`), revision);
  }

  private dropRemoved({ guideId, title, revision }: SyncLink): void {
    this.links.remove(guideId);
    // One without a revision never came to be.
    if (revision > 0) this.removed.push(title);
  }

  private async push(link: SyncLink, baseRevision: number): Promise<void> {
    try {
      await push(this.uses, this.links, link.guideId, { id: link.cloudId, baseRevision });
    } catch (error) {
      if (hasCode(error, 'deleted')) this.dropRemoved(link);
      throw error;
    }
  }

  private async deleteCloudGuide(id: string): Promise<void> {
    await this.uses.transport.request(guidePath(id), { method: 'DELETE' });
  }

  private requireLink(guideId: string): SyncLink {
    const link = this.links.get(textOr(guideId, ''));
    if (!link) throw new PlainError('This guide isn’t kept in Dovra Cloud');
    return link;
  }
}
