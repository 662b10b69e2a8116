// The tray icon by XEmbed, shown by yad.
import { createInterface } from 'node:readline';
import { watchSystemTray } from '../x11/systemTray';
import { NOT_FOUND, startHelper } from './helperProgram';
import type { ShowIcon } from './tray';

/** Characters that no label holds. */
const ITEM = '\x1e';
const FIELD = '\x1f';
const CLICK = 'click';

/** The older way: the icon is a small window that the panel takes in. */
export const showSocketIcon: ShowIcon = ({ icon, toolTip, menu, onClick }, onTaken) => {
  // A chosen entry runs a command, whose output comes back here.
  const entries = menu.map(({ label }, index) => (label ? `${label}${FIELD}echo ${index}` : ''));
  const program = startHelper('yad', [
    '--notification',
    '--no-middle',
    `--image=${icon}`,
    `--text=${toolTip}`,
    `--separator=${ITEM}`,
    `--item-separator=${FIELD}`,
    `--command=echo ${CLICK}`,
    `--menu=${entries.join(ITEM)}`,
  ]);
  program.on('exit', (code) => {
    if (code === NOT_FOUND) console.error('[platform] The tray icon needs the program “yad”');
  });
  program.stderr.resume();
  createInterface(program.stdout).on('line', (line) => {
    if (line === CLICK) onClick();
    else menu[Number(line)]?.click?.();
  });
  const stopWatching = watchSystemTray(onTaken);
  return () => {
    stopWatching();
    program.kill();
  };
};
