// The names under which programs tell buttons that open a choice of fonts.
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** Families that GTK adds, whatever the computer has. */
const GENERIC = ['Sans', 'Serif', 'Monospace', 'System-ui'];
const FACES = ['', ' Regular', ' Bold', ' Italic', ' Bold Italic'];
const FORMAT = '%{family[0]}\n%{family[0]} %{style[0]}\n';

let known: Promise<ReadonlySet<string>> | null = null;

async function readFonts(): Promise<ReadonlySet<string>> {
  const { stdout } = await run('fc-list', ['--format', FORMAT]).catch(() => ({ stdout: '' }));
  const generic = GENERIC.flatMap((family) => FACES.map((face) => family + face));
  return new Set([...generic, ...stdout.split('\n')]);
}

const SIZE = /,? \(?\d+(?:\.\d+)?(?: ?pt)?\)?$/;

/** Such as "DejaVu Sans Book", "Sans 10", or "DejaVu Sans " where GTK doesn't know the face. */
export async function isFont(name: string): Promise<boolean> {
  return name.includes(' ') && isFamily(name.replace(SIZE, '').trim());
}

/** May be a word that means something else too, such as "Terminal". */
export async function isFamily(name: string): Promise<boolean> {
  known ??= readFonts();
  return (await known).has(name);
}
