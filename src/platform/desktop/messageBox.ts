import { once } from 'node:events';
import { nativeTheme } from '../nativeTheme';
import type { AppWindow, MessageBoxOptions } from '../types';
import { connectX11 } from '../x11/connection';
import { NOT_FOUND, startHelper } from './helperProgram';
import { windowIdOf } from './windowId';

const COLUMNS = 72;
const CLOSED = 252;

/** Shows the box and answers the button's place. */
export async function showMessageBox(owner: AppWindow | null, options: MessageBoxOptions): Promise<number> {
  const { type, title, message, detail, buttons } = options;
  // The line break keeps the buttons off the text.
  const text = `<b>${asMarkup(message)}</b>${detail ? `\n\n${asMarkup(detail)}` : ''}\n`;
  const icon = `dialog-${type === 'info' ? 'information' : type}`;
  const above = owner?.isVisible() ? windowIdOf(owner) : null;
  const layout = ['--center', '--fixed', '--borders=12', '--buttons-layout=end', '--print-xid'];
  const scheme = { system: {}, light: { GTK_THEME: 'Adwaita' }, dark: { GTK_THEME: 'Adwaita:dark' } };
  const box = startHelper(
    'yad',
    [
      ...layout,
      `--title=${title}`,
      `--image=${icon}`,
      `--window-icon=${icon}`,
      `--text=${text}`,
      ...buttons.map((label, index) => `--button=${escapeMarkup(label)}:${index}`),
    ],
    scheme[nativeTheme.themeSource],
  );
  let complaints = '';
  box.stderr.setEncoding('utf8').on('data', (chunk: string) => {
    complaints += chunk;
    const id = /^0x[0-9a-f]+$/im.exec(chunk)?.[0];
    if (id && above) keepAbove(Number(id), above).catch(() => {});
  });
  const [code] = await once(box, 'close');
  if (buttons[code] !== undefined) return code;
  if (code === CLOSED) return buttons.length - 1;
  throw new Error(
    code === NOT_FOUND
      ? 'Message boxes need the program “yad”. Install the package “yad”.'
      : `The message box “${message}” could not be shown: ${complaints.trim()}`,
  );
}

/** Tells the window manager whose box it is, so that it stays above its owner. */
async function keepAbove(box: number, owner: number): Promise<void> {
  const { X } = await connectX11();
  X.ChangeProperty(0, box, X.atoms.WM_TRANSIENT_FOR, X.atoms.WINDOW, 32, [owner]);
}

/** The program reads markup and, before that, escapes with a backslash. */
function asMarkup(text: string): string {
  return escapeMarkup(wrap(text)).replaceAll('\\', '\\\\');
}

function escapeMarkup(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

/** Breaks lines between words, and within a word that is longer than a line. */
function wrap(text: string): string {
  const lines = text.split('\n').map((line) => {
    const pieces = line.match(new RegExp(`\\S{${COLUMNS}}|.{1,${COLUMNS}}(?=\\s|$)|\\S+`, 'gu'));
    return (pieces ?? []).map((piece) => piece.trim()).join('\n');
  });
  return lines.join('\n');
}
