import { expect, test } from 'vitest';
import type { PaletteCommand } from '@/stores/commands';
import { matchCommands } from './matchCommands';

const command = (id: string, group: string, title: string, keywords?: string): PaletteCommand => ({
  id,
  group,
  title,
  keywords,
  run: () => {},
});

const commands = [
  command('new', 'General', 'New guide', 'create'),
  command('search', 'General', 'Search everything'),
  command('open', 'Open guide', 'Onboarding'),
  command('settings', 'Guide', 'Guide settings and placeholders'),
];

test.each([
  ['', 'new search open settings'],
  ['   ', 'new search open settings'],
  ['gui', 'settings new open'],
  ['GUIDE new', 'new'],
  ['create', 'new'],
  ['settings everything', ''],
])('the query %j finds %j', (query, found) => {
  const ids = matchCommands(commands, query).map(({ id }) => id);
  expect(ids.join(' ')).toBe(found);
});
