import type { ServedApi } from '@shared/api';
import type { CloudTransport } from '../../../src/main/cloud';
import { duplicateGuide } from '../../../src/main/library/duplicateGuide';
import { createSyncApi, type Sync } from '../../../src/main/sync';
import { TestTransfer } from '../../../src/main/transfer/testTransfer';
import type { CloudStandIn } from '.';
import { testCloud } from './testCloud';

/** One computer with a real library, connected to the stand-in service. */
export class TestComputer {
  readonly library = new TestTransfer();
  readonly guides = this.library.guides;
  readonly steps = this.library.steps;
  auto = true;
  sync!: ServedApi['sync'];
  tick!: Sync['tick'];
  scanned = async () => {};

  constructor(private readonly service: CloudStandIn) {
    this.start();
  }

  /** Starts a new client on the same library, as after a restart. */
  start(transport: CloudTransport = testCloud(this.service).transport): void {
    const { db, files, versions } = this.library;
    const { api, tick } = createSyncApi({
      db,
      files,
      versions,
      transport,
      duplicateGuide: (id) => duplicateGuide(this.guides, files, id).id,
      version: '1.2.3',
      computer: 'office',
      scanned: () => this.scanned(),
      autoEnabled: () => this.auto,
      takingPictures: () => false,
      changed() {},
    });
    this.sync = api;
    this.tick = tick;
  }

  rename(id: string, title: string): void {
    this.guides.update(id, { title });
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
