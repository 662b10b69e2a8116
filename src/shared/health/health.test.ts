import { expect, test } from 'vitest';
import { testGuide, testStep } from '../export/testGuide';
import { defaultSettings } from '../settings';
import { checkGuide } from '.';

type Fields = Partial<Parameters<typeof testStep>[0]>;

const BLUR = [{ kind: 'blur' as const, id: 'b', x: 0, y: 0, width: 1, height: 1, reason: 'manual' as const }];
const TYPED = { typed: { text: '•••• 1111', secret: false } };
const link = (target: string) => `<p>See <a href="step:${target}">step 2</a></p>`;
const choice = (label: string, target: string) => ({ branches: [{ id: 'c', label, target }] });

/** Steps "0", "1", … that are sound but for the given fields. */
function check(steps: Fields[], guide = { title: 'Printer', description: '<p>How to print</p>' }) {
  const sound = steps.map((fields, at) =>
    testStep({
      id: String(at),
      orderIndex: at,
      title: `Open tray ${at}`,
      imagePath: 'a.png',
      ocrText: '',
      ...fields,
      settings: { altText: 'A tray', ...fields.settings },
    }),
  );
  return checkGuide(testGuide(guide), sound, defaultSettings.capture.autoTitles);
}

test.for<[Fields[], string[]]>([
  [[{}, { title: 'x'.repeat(90) }], []],
  [[{ ocrText: 'ann@example.com' }, { ocrText: 'ann@example.com', annotations: BLUR }], ['step-sensitive 0']],
  [[{ capture: TYPED }, { capture: TYPED, annotations: BLUR }], ['step-typed-sensitive 0']],
  [
    [{ ocrText: null }, { ocrText: 'Mail •••' }, { ocrText: 'Mail •••', annotations: BLUR }],
    ['step-unscanned 0,1'],
  ],
  [[{ settings: choice('Yes', '1') }, { skipped: true }, { parentId: '1', title: '' }], ['step-branch 0']],
  [
    [
      { description: link('1') },
      { description: link('2') },
      { skipped: true },
      { description: link('gone') },
    ],
    ['step-branch 1,3'],
  ],
  [
    [{ settings: choice('Yes', 'end') }, { settings: { contentBlock: true, ...choice(' ', '0') } }],
    ['step-branch 1'],
  ],
  [[{ title: 'Save' }, { settings: { contentBlock: true } }, { title: 'save ' }], ['step-repeat 2']],
  [[{ settings: { contentBlock: true } }], ['guide-empty ']],
  [
    [
      { settings: { altText: ' ' } },
      { title: 'x'.repeat(91) },
      { imagePath: null },
      { title: 'Click here' },
      { title: ' ' },
    ],
    ['step-untitled 4', 'step-generic 3', 'step-empty 2', 'step-alt 0', 'step-long 1'],
  ],
])('finds the issues of %j', ([steps, issues]) => {
  expect(check(steps).issues.map(({ id, stepIds }) => `${id} ${stepIds}`)).toEqual(issues);
});

test('an issue costs by its severity, for three steps at most', () => {
  expect(check([], { title: 'Untitled', description: '' }).score).toBe(73);
  expect(check(Array(5).fill({ title: '' }), { title: 'Printer', description: '<p></p>' })).toMatchObject({
    score: 38,
    issues: [{ title: '5 steps have no title' }, { title: 'No introduction' }],
  });
});
