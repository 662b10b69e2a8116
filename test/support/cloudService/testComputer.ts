import type { ServedApi } from '@shared/api';
import { type ApprovalState, approvalState } from '@shared/approval/state';
import { ApprovalService, createEmailApprovals } from '../../../src/main/approval';
import type { CloudTransport } from '../../../src/main/cloud';
import { nowIso } from '../../../src/main/db/database';
import type { GuideRepo } from '../../../src/main/db/guides';
import type { StepRepo } from '../../../src/main/db/steps';
import { duplicateGuide } from '../../../src/main/library/duplicateGuide';
import { SharedSteps } from '../../../src/main/library/sharedSteps';
import { createSyncApi, type Sync } from '../../../src/main/sync';
import { TestTransfer } from '../../../src/main/transfer/testTransfer';
import type { CloudStandIn } from '.';
import { testCloud } from './testCloud';

/** One computer with a real library, connected to the stand-in service. */
export class TestComputer {
  readonly guides: GuideRepo;
  readonly steps: StepRepo;
  readonly shared: SharedSteps;
  readonly approvals: ApprovalService;
  auto = true;
  sync!: ServedApi['sync'];
  approval!: ServedApi['approval'];
  tick!: Sync['tick'];
  learnAccount!: Sync['learnAccount'];
  scanned = async () => {};
  private followed = 0;

  constructor(
    private readonly service: CloudStandIn,
    readonly library = new TestTransfer(),
  ) {
    const { db, files, guides, steps, versions } = library;
    this.guides = guides;
    this.steps = steps;
    this.shared = new SharedSteps(db, guides, steps, files);
    this.approvals = new ApprovalService({
      guides,
      steps,
      versions,
      userName: () => 'Ann',
      now: nowIso,
      contentContext: () => [],
      scanned: () => this.scanned(),
    });
    this.start();
  }

  /** Starts a new client on the same library, as after a restart. */
  start(transport: CloudTransport = testCloud(this.service).transport): void {
    const { db, files, versions } = this.library;
    const { api, tick, learnAccount } = createSyncApi({
      db,
      files,
      versions,
      transport,
      duplicateGuide: (id) => duplicateGuide(this.guides, files, id).id,
      version: '1.2.3',
      computer: 'office',
      scanned: () => this.scanned(),
      followSets: () => {
        this.followed += this.shared.sync();
      },
      autoEnabled: () => this.auto,
      takingPictures: () => false,
      changed() {},
    });
    this.sync = api;
    this.approval = createEmailApprovals({
      approvals: this.approvals,
      guides: this.guides,
      transport,
      context: () => '[]',
      dateFormat: () => 'YYYY-MM-DD',
      changed() {},
    });
    this.tick = tick;
    this.learnAccount = learnAccount;
  }

  /** Brings linked copies up to date. Answers how many were not, those included that a sync has found since. */
  follow(): number {
    const count = this.followed + this.shared.sync();
    this.followed = 0;
    return count;
  }

  rename(id: string, title: string): void {
    this.guides.update(id, { title });
  }

  approve(id: string): void {
    this.approvals.approve(id, { revision: '1.0', change: '', date: '2026-03-02', requestDate: '' });
  }

  /** Where the guide's approval stands, as its chip shows it. */
  stateOf(id: string): ApprovalState {
    return approvalState(this.approvals.decorate(this.guides.require(id)));
  }

  titles(): string[] {
    return this.guides
      .list()
      .map(({ title }) => title)
      .sort();
  }

  /** Brings every cloud guide here, and returns their ids. */
  async downloadAll(): Promise<string[]> {
    const ids: string[] = [];
    for (const { id } of (await this.sync.status()).cloudOnly) ids.push(await this.sync.download(id));
    return ids;
  }
}

/** They follow their sets and sync until nothing is left to do but to settle conflicts. */
export async function comeToRest(computers: readonly TestComputer[]): Promise<void> {
  for (let isQuiet = false, rounds = 0; !isQuiet; rounds++) {
    if (rounds === 8) throw new Error('Sync never comes to rest');
    isQuiet = true;
    for (const computer of computers) {
      const { pushed, pulled } = await computer.sync.run();
      if (computer.follow() + pushed + pulled > 0) isQuiet = false;
    }
  }
}
