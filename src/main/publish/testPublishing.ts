import { join } from 'node:path';
import { testDocument } from '@shared/export/testGuide';
import type { PublishJob, PublishTarget } from '@shared/publish';
import { onTestFinished, vi } from 'vitest';
import { KeyStore } from '../ai/keys';
import { GuideRepo } from '../db/guides';
import { testLibrary } from '../db/testLibrary';
import { SettingsStore } from '../settings';
import { createPublishApi, network } from '.';

const cipher = {
  available: () => true,
  encrypt: (text: string) => Buffer.from(text).reverse(),
  decrypt: (bytes: Uint8Array) => Buffer.from(bytes).reverse().toString(),
};

/** Starts a stand-in for the running test. */
export function started<T extends { start(): Promise<T>; close(): Promise<void> }>(server: T): Promise<T> {
  onTestFinished(() => server.close());
  return server.start();
}

/** The publishing operations over real HTTP, with a library of one guide. Waits are noted, not made. */
export function testPublishing(target: PublishTarget, notionAddress = '') {
  const { db, dataDir } = testLibrary();
  let time = 0;
  const guides = new GuideRepo(db, () => new Date(++time).toISOString());
  const guideId = guides.create({ title: 'Setup' }).id;
  const uses = {
    db,
    settings: new SettingsStore(join(dataDir, 'settings.json')),
    secrets: new KeyStore(join(dataDir, 'keys.json'), cipher),
    ninjaDirectory: new KeyStore(join(dataDir, 'directory.json'), cipher),
    notionAddress,
    changed: () => {},
    settingsChanged: () => {},
    openExternal: vi.fn(async (_address: string) => {}),
  };
  const waits: number[] = [];
  const start = () => createPublishApi(uses, { ...network, wait: async (ms) => void waits.push(ms) });
  const apis = start();

  /** Publishes one step with a picture, as a new page unless the guide has a record. */
  const publish = async (job: Partial<PublishJob> = {}) => {
    const result = await apis.publish.publish({
      target,
      guideId,
      title: 'Setup',
      doc: testDocument([{ id: 'a', title: 'Open', imagePath: '01-open.png' }]),
      images: [
        { name: '01-open.png', bytes: new Uint8Array([1, 2]), mime: 'image/png', width: 800, height: 600 },
      ],
      mode: guides.get(guideId)?.settings.published[target] ? 'update' : 'new',
      numbering: true,
      intro: true,
      ...job,
    });
    // Null only when a test cancels it.
    return result!;
  };
  return {
    ...uses,
    api: apis.publish,
    ninjaone: apis.ninjaone,
    nextRun: start,
    guides,
    guideId,
    publish,
    waits,
  };
}
