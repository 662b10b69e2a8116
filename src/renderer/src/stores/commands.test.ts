import { expect, test } from 'vitest';
import { allCommands, type PaletteCommand, useCommands } from './commands';

const command = (id: string, group: string, title: string): PaletteCommand => ({
  id,
  group,
  title,
  run: () => {},
});
const ids = (commands: readonly PaletteCommand[]) => commands.map(({ id }) => id).join(' ');

test('sources keep their place, are asked anew each time, and leave only by their own hand', () => {
  const { register } = useCommands.getState();
  const guides = [command('g1', 'Open guide', 'One')];
  const removeGlobal = register('global', () => guides);
  const removeOlder = register('editor', () => [command('old', 'Guide', 'Old')]);
  register('editor', () => [command('new', 'Guide', 'New')]);
  guides.push(command('g2', 'Open guide', 'Two'));
  expect(ids(allCommands())).toBe('g1 g2 new');
  removeOlder();
  expect(ids(allCommands())).toBe('g1 g2 new');
  removeGlobal();
  expect(ids(allCommands())).toBe('new');
});
