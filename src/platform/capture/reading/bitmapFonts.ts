// The X server's own bitmap fonts, in which xterm and its kin write.
import { openX11, type XConnection } from '../../x11/connection';
import { grabDrawable } from '../screen/underlay';

/** xterm's default, and the larger ones of its menu. */
const NAMES = ['fixed', '7x13', '9x15', '10x20'];
const ASCII = Array.from({ length: 94 }, (_, index) => String.fromCharCode(33 + index)).join('');

export interface BitmapFont {
  width: number;
  height: number;
  /** Each character's pixel columns, the top row in the highest bit. */
  glyphs: Map<string, number[]>;
}

/** Those that the display has; none without a display. */
export async function bitmapFonts(): Promise<BitmapFont[]> {
  const connection = await openX11().catch(() => null);
  if (!connection) return [];
  const fonts = await Promise.all(NAMES.map((name) => drawFont(connection, name).catch(() => [])));
  connection.X.terminate();
  return fonts.flat();
}

async function drawFont(connection: XConnection, name: string): Promise<BitmapFont[]> {
  const { X, root, screen, request } = connection;
  if ((await request<string[]>('ListFonts', name, 1)).length === 0) return [];
  const [font, pixmap, context] = [X.AllocID(), X.AllocID(), X.AllocID()];
  X.OpenFont(font, name);
  const { fontAscent, fontDescent, overallWidth: width } = await request('QueryTextExtents', font, 'M');
  const height = fontAscent + fontDescent;
  const sheet = { x: 0, y: 0, width: width * ASCII.length, height };
  X.CreatePixmap(pixmap, root, screen.root_depth, sheet.width, height);
  X.CreateGC(context, pixmap, { foreground: 0xffffff, background: 0, font });
  X.ImageText8(pixmap, context, 0, fontAscent, ASCII);
  const { data } = await grabDrawable(connection, pixmap, sheet);
  const column = (x: number) => {
    let bits = 0;
    for (let y = 0; y < height; y++) bits = (bits << 1) | (data[(y * sheet.width + x) * 4]! & 1);
    return bits;
  };
  const glyphOf = (index: number) => Array.from({ length: width }, (_, x) => column(index * width + x));
  return [{ width, height, glyphs: new Map([...ASCII].map((char, index) => [char, glyphOf(index)])) }];
}
