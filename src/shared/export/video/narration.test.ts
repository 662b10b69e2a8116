import { expect, test } from 'vitest';
import { narrationFor } from './narration';

test.each([
  ['Open the\nmenu', 'Click File.', 'title-description', 'Open the menu. Click File.'],
  ['Done!', 'Click File.', 'title-description', 'Done! Click File.'],
  ['', 'Click File.', 'title-description', 'Click File.'],
  ['Save', 'Click File.', 'title', 'Save'],
] as const)('%j and %j as %s', (title, text, mode, spoken) => {
  expect(narrationFor(title, text, mode)).toBe(spoken);
});
