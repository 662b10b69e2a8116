import { setImmediate } from 'node:timers/promises';
import { isBlur } from '@shared/annotations';
import { expect, test, vi } from 'vitest';
import { picker, seeds } from '../../../test/support/cloudService/unsteady';
import { idsOf } from '../library/linkedCopies';
import { picture, testService } from './testService';

const sets = vi.hoisted(() => ({ refresh: (): unknown => 0 }));

/** Linked copies are refreshed when the test says, not after a while. */
vi.mock('./changes', () => ({
  changeNotifier(_: unknown, refresh: () => number) {
    sets.refresh = refresh;
    return <T>(result: T) => result;
  },
}));

test.each(seeds(10))(
  'whatever happens while a text is looked for, no step shows it afterwards (seed %i)',
  async (seed) => {
    const pick = picker(seed);
    const { api, scan, screen } = testService();
    const first = await api.guides.create({ title: 'First' });
    const pictures = [picture(1), picture(2), picture(3)];
    const steps = await api.steps.addImages(first.id, pictures, null);
    const set = await api.shared.create(first.id, [steps[0]!.id, steps[1]!.id], 'Set');
    const second = await api.guides.create({ title: 'Second' });
    await api.shared.insert(set.id, second.id, null);
    const searched = pick([first, second, set]);
    const stepsOf = async () =>
      (await Promise.all((await guides()).map(({ id }) => api.steps.list(id)))).flat();
    const guides = async () => [...(await api.guides.list()), ...(await api.shared.list())];
    const saveAll = async () => {
      for (const { id } of await guides()) await api.versions.create(id, '');
    };
    const some = async () => {
      const all = await stepsOf();
      return all.length > 0 ? [pick(all)] : [];
    };
    const log: string[] = [];

    const actions: Record<string, () => unknown> = {
      'delete a guide': async () => {
        const all = await guides();
        if (all.length > 2) await api.guides.delete([pick(all).id]);
      },
      'duplicate a guide': async () => api.guides.duplicate(pick(await guides()).id),
      'save versions': saveAll,
      'restore a version': async () => {
        const versions = await api.versions.list(pick(await guides()).id);
        if (versions.length > 0) await api.versions.restore(pick(versions).id);
      },
      'refresh copies': () => sets.refresh(),
      unlink: async () => {
        for (const { guideId, settings } of await some())
          if (settings.sharedFrom) await api.shared.unlink(guideId, settings.sharedFrom.insertId);
      },
      'insert the set': async () => {
        const [[known], plain] = [await api.shared.list(), await api.guides.list()];
        if (known && plain.length > 0) await api.shared.insert(known.id, pick(plain).id, null);
      },
      'make a set': async () => {
        for (const { id, guideId, settings } of await some())
          if (!settings.sharedFrom && !(await api.guides.get(guideId))!.settings.reusable)
            await api.shared.create(guideId, [id], 'Another');
      },
      duplicate: async () => api.steps.duplicate(idsOf(await some())),
      trash: async () => api.steps.trash(idsOf(await some())),
      purge: async () => api.steps.purge(idsOf(await api.steps.listTrash(pick(await guides()).id))),
      'take out of the trash': async () =>
        api.steps.restore(idsOf(await api.steps.listTrash(pick(await guides()).id))),
      'remove a picture': async () => {
        for (const { id } of await some()) await api.steps.removeImage(id);
      },
      'replace a picture': async () => {
        for (const { id, imagePath } of await some())
          if (imagePath) await api.steps.replaceImage(id, picture(4));
      },
      'restore pictures': async () => {
        for (const { id, originalImagePath } of await stepsOf())
          if (originalImagePath) await api.steps.restoreOriginalImage(id);
      },
      wait: () => setImmediate(),
    };
    const refused = ['unlink', 'make a set', 'duplicate'];
    const act = async () => {
      const name = pick(Object.keys(actions).filter((name) => !scan.isHiding || !refused.includes(name)));
      log.push(name);
      await actions[name]!();
      await setImmediate();
    };

    await saveAll();
    Object.assign(screen, { text: 'sam@example.com', turns: 30 });
    const ids = (await api.steps.list(searched.id)).map(({ id }) => id);
    log.push(`search in ${searched.title}`);
    const shown = new Set((await api.steps.list(searched.id)).map(({ imagePath }) => imagePath));
    const search = pick([true, false]) ? api.steps.redactText(ids, 'sam', {}) : api.steps.scan(ids);
    for (let round = 0; round < 8; round++) await act();
    await search;
    await scan.settle();
    log.push('over');
    for (let round = 0; round < 10; round++) {
      for (const { id } of await guides()) await scan.scanned(id);
      for (const { imagePath, annotations } of await stepsOf())
        if (shown.has(imagePath)) expect(annotations.some(isBlur), log.join(' | ')).toBe(true);
      await act();
    }
  },
);
