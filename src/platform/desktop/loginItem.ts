import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { manifest, xdgFolder } from '../paths';

/** One argument of a desktop entry's Exec line. */
function quoteExecArgument(text: string): string {
  const quoted = text.replace(/["`$\\]/g, '\\$&');
  // The line is a string value too, where a backslash stands for itself only when doubled.
  return `"${quoted}"`.replaceAll('\\', '\\\\').replaceAll('%', '%%').replaceAll('\n', '\\n');
}

/** Starts the command at sign-in, or no longer. */
export function writeLoginItem(command: string[] | null): void {
  const folder = join(xdgFolder('XDG_CONFIG_HOME', '.config'), 'autostart');
  const file = join(folder, `${manifest.name}.desktop`);
  if (!command) {
    rmSync(file, { force: true });
    return;
  }
  mkdirSync(folder, { recursive: true });
  const entry = [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${manifest.productName}`,
    `Exec=${command.map(quoteExecArgument).join(' ')}`,
    'Terminal=false',
  ];
  writeFileSync(file, `${entry.join('\n')}\n`);
}
