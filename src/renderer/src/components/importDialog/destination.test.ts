import { expect, test } from 'vitest';
import { firstDestination, targetFolder } from './destination';

test.each([
  ['folders of their own win over the one that is shown', [[], ['Sales']], 'desk', 'keep'],
  ['guides without folders go into the one that is shown', [[], []], 'desk', 'desk'],
  ['else into none', [[]], null, null],
])('%s', (_rule, paths, shown, target) => {
  const candidates = paths.map((folderPath) => ({ folderPath }));
  expect(targetFolder(firstDestination(candidates, shown), shown)).toBe(target);
});
