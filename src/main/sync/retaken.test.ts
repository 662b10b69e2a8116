import { writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { isBlur } from '@shared/annotations';
import type { ConflictChoice } from '@shared/cloud/sync';
import { defaultSettings } from '@shared/settings';
import { expect, it } from 'vitest';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { TestComputer } from '../../../test/support/cloudService/testComputer';
import type { StepRepo } from '../db/steps';
import { testFolder } from '../db/testLibrary';
import { ScanService } from '../scan';
import { line, picture } from '../service/testService';

/** What each picture shows, from its left edge and with ten pixels a letter. */
const TEXTS: Record<string, string[]> = {
  'old.png': ['Member', 'Clara Dietz', 'Archive'],
  'new.png': ['Notice', 'Member', 'Clara Dietz', 'Archive'],
  'other.png': ['Notice', 'Rules', 'Member', 'Clara Dietz'],
};
const drawn = { kind: 'blur', id: 'drawn', x: 0, y: 98, width: 112, height: 24, reason: 'manual' } as const;

function withScans(computer: TestComputer): TestComputer {
  const { steps, library } = computer;
  const scan = new ScanService({
    recognize: async (path) => ({
      width: 400,
      height: 500,
      lines: TEXTS[basename(path)]!.map((text, at) => line(text, 100 * at)),
    }),
    steps,
    files: library.files,
    pendingFile: join(testFolder(), 'pending.json'),
    settings: () => defaultSettings,
    changed() {},
  });
  computer.hideRetaken = (id, earlier) => scan.hideRetaken(id, earlier);
  computer.scanned = async () => {
    for (const { id } of computer.guides.list()) await scan.scanned(id);
  };
  return computer;
}

const unedited = { annotations: [], crop: null, click: null, capture: null };

/** What happens to the step's screenshot on the first computer. */
const CHANGES: Record<string, (steps: StepRepo, id: string) => unknown> = {
  retaken: (steps, id) => steps.refreshImage(id, 'new.png', unedited),
  'retaken on both': (steps, id) => steps.refreshImage(id, 'new.png', unedited),
  replaced: (steps, id) => steps.setImage(id, 'new.png'),
  turned(steps, id) {
    const turned = { picture: 'old.png', turn: 'flip-vertical', size: { width: 400, height: 500 } } as const;
    steps.refreshImage(id, 'new.png', unedited, turned);
  },
  'retaken and uncovered'(steps, id) {
    steps.refreshImage(id, 'new.png', { ...unedited, annotations: [{ ...drawn, id: 'title', y: 98 }] });
    steps.setImageEdits(id, { annotations: [], crop: null });
  },
};

it.each([
  ['retaken', 'mine', [200]],
  ['retaken', 'both', [200]],
  ['retaken', 'cloud', [200]],
  ['retaken', 'both, where it was hidden', [200]],
  ['retaken and uncovered', 'mine', [200]],
  ['retaken and uncovered', 'cloud', [200]],
  ['retaken on both', 'mine', [200]],
  ['retaken on both', 'cloud', [200]],
  ['turned', 'mine', [400]],
  ['turned', 'cloud', [400]],
  ['replaced', 'mine', []],
])(
  'a screenshot was %s while its text was hidden elsewhere: settled with %s',
  async (change, how, hidden) => {
    const service = await testCloudService();
    const [a, b] = [new TestComputer(service), new TestComputer(service)];
    const computers = [a, b].map(withScans);
    const { id: guideId } = a.guides.create({ title: 'Members' });
    const folder = a.library.files.ensureDir(guideId);
    for (const [at, name] of Object.keys(TEXTS).entries()) writeFileSync(join(folder, name), picture(at));
    const title = { ...drawn, id: 'title', y: -2 };
    const isUncovered = change.includes('uncovered');
    const { id } = a.steps.create(guideId, { imagePath: 'old.png', annotations: isUncovered ? [title] : [] });
    await a.sync.keep([guideId]);
    await b.downloadAll();

    CHANGES[change]!(a.steps, id);
    b.steps.setImageEdits(id, { annotations: [...b.steps.require(id).annotations, drawn], crop: null });
    if (change.includes('both'))
      b.steps.refreshImage(id, 'other.png', { ...unedited, annotations: [{ ...drawn, y: 298 }] });
    const [choice, onB = how === 'cloud'] = how.split(', ') as [ConflictChoice, string?];
    const [first, last] = onB ? [a, b] : [b, a];
    await first.sync.run();
    expect(await last.sync.run()).toMatchObject({ conflicts: 1 });
    await last.sync.resolve(guideId, choice);
    await last.scanned();
    await last.sync.run();
    await first.sync.run();

    const shown = computers.flatMap(({ guides, steps }) =>
      guides
        .list()
        .flatMap((guide) => steps.list(guide.id).filter(({ imagePath }) => imagePath === 'new.png')),
    );
    const rows = shown.map(({ annotations }) =>
      annotations.filter(isBlur).map(({ y }) => Math.round(y / 100) * 100),
    );
    expect(rows.length).toBeGreaterThan(0);
    expect(rows).toEqual(rows.map(() => hidden));
  },
);
