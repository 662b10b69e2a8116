// Input methods turn typed letters into others, as for Japanese and Chinese. An Enter that confirms these is theirs: the
// program never gets it.
import { connectX11 } from '../../x11/connection';
import { readProperty } from '../../x11/properties';

const LONGEST_TAIL = 8;
const CONVERTED = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]$/u;

/** Whether one runs on this desktop. Each tells its name there. */
export async function hasInputMethod(): Promise<boolean> {
  const connection = await connectX11();
  return (await readProperty(connection, connection.root, 'XIM_SERVERS')).length > 0;
}

/** Whether letters show in place of the typed ones, or none yet. The last ones may only be late. */
export function isConverted(typed: string, shown: string): boolean {
  const tail = Array.from(typed.toLowerCase()).slice(-LONGEST_TAIL).join('');
  const text = shown.toLowerCase();
  const isLate = Array.from(tail, (_, at) => tail.slice(0, at + 1)).some((part) => text.endsWith(part));
  return tail.trim() !== '' && !isLate && !text.includes(tail);
}

/** Whether the field shows a conversion that goes on: in browsers nothing changes when that is confirmed. */
export const isConverting = (shown: string, endsInLetter: boolean) => endsInLetter && CONVERTED.test(shown);
