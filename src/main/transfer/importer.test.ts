import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';
import { beforeEach, expect, test } from 'vitest';
import { GuideRepo } from '../db/guides';
import { StepRepo } from '../db/steps';
import { VersionRepo } from '../db/versions';
import { picture, type TestService, testService } from '../service/testService';
import { packageFromDb } from './guidePackage';
import { Importer } from './importer';

let api: TestService['api'];
let importer: Importer;
let guideId: string;
/** A step in which a text is hidden. */
let step: string;

const marks = async (id: string) => (await api.steps.list(id))[0]!.annotations;

/** What a file has that is made of the guide now. */
let fileNow: () => Parameters<Importer['bringIn']>[0];

beforeEach(async () => {
  const { db, files, screen, ...service } = testService();
  api = service.api;
  importer = new Importer(db, files, new VersionRepo(db, new GuideRepo(db), new StepRepo(db)));
  guideId = (await api.guides.create({ title: 'Guide' })).id;
  step = (await api.steps.addImages(guideId, [picture(1)], null))[0]!.id;
  screen.text = 'Falcon';
  await api.steps.redactText([step], 'falcon', {});
  fileNow = () => {
    const pkg = sanitizePackage(JSON.parse(JSON.stringify(packageFromDb(db, guideId))));
    return { key: '', file: '', source: 'dovra', pkg, image: async () => null };
  };
});

test('what was uncovered in reusable steps stays so when an older file replaces a guide that uses them', async () => {
  const [twin] = await api.steps.duplicate([step]);
  await api.steps.clearBlurs([step, twin!]);
  await api.steps.redactText([twin!], 'falcon', {});
  const older = fileNow();
  await api.steps.update(step, { title: 'Changed' });
  const set = await api.shared.create(guideId, [step], 'Set');
  await importer.bringIn(older, 'returned', { into: guideId });
  expect(await marks(set.id)).toEqual([]);
});
