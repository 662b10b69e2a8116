import type { PaletteCommand } from '@/stores/commands';

function score(title: string, word: string): number {
  if (title.startsWith(word)) return 0;
  return title.includes(word) ? 1 : 2;
}

/** The commands in which every word of the query occurs, those whose title has the first word in front. */
export function matchCommands(commands: readonly PaletteCommand[], query: string): readonly PaletteCommand[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  const [first] = words;
  if (!first) return commands;
  return commands
    .map((command) => ({ command, title: command.title.toLowerCase() }))
    .filter(({ command, title }) => {
      const text = `${title} ${command.group} ${command.keywords ?? ''}`.toLowerCase();
      return words.every((word) => text.includes(word));
    })
    .map(({ command, title }) => ({ command, score: score(title, first) }))
    .sort((a, b) => a.score - b.score)
    .map(({ command }) => command);
}
