// The programs of the system that the application and its tests use.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const browsers = JSON.parse(
  readFileSync(new URL('../../src/platform/engine/browsers.json', import.meta.url), 'utf8'),
);
const folders = (process.env.PATH ?? '').split(delimiter);
const command = (...names) => names.some((name) => folders.some((folder) => existsSync(join(folder, name))));
const service = (name) => existsSync(`/usr/share/dbus-1/services/${name}.service`);

let families;
const font = (family) => {
  families ??= spawnSync('fc-list', [':', 'family'], { encoding: 'utf8' }).stdout ?? '';
  return families.includes(family);
};

let modules;
const phpModule = (name) => {
  modules ??= (spawnSync('php', ['-m'], { encoding: 'utf8' }).stdout ?? '').split('\n');
  return modules.includes(name);
};

/** Debian's name of each package, and whether the machine has what it brings. */
const forCompiling = {
  'g++': () => command('g++'),
  make: () => command('make'),
  python3: () => command('python3'),
};

const forRunning = {
  chromium: () => Boolean(process.env.VANTORELLE_BROWSER) || command(...browsers.commands),
  'util-linux': () => command('setpriv'),
  dbus: () => command('dbus-daemon'),
  'at-spi2-core': () => service('org.a11y.Bus'),
  'xdg-desktop-portal-gtk': () => service('org.freedesktop.portal.Desktop'),
  'xdg-utils': () => command('xdg-open'),
  yad: () => command('yad'),
  'espeak-ng': () => command('espeak-ng'),
  'fonts-dejavu-core': () => existsSync('/usr/share/fonts/truetype') || existsSync('/usr/share/fonts/TTF'),
  fontconfig: () => command('fc-list'),
  // As wide as the fonts that page designs name.
  'fonts-liberation': () => font('Liberation Sans'),
  'fonts-crosextra-carlito': () => font('Carlito'),
  'fonts-crosextra-caladea': () => font('Caladea'),
};

const forVirtualDisplay = {
  xvfb: () => command('Xvfb'),
  openbox: () => command('openbox'),
};

const forTesting = {
  xdotool: () => command('xdotool'),
  'firefox-esr': () => command('firefox'),
  'libreoffice-calc': () => command('localc'),
  'libreoffice-gtk3': () => existsSync('/usr/lib/libreoffice/program/libvclplug_gtk3lo.so'),
  xcompmgr: () => command('xcompmgr'),
  xterm: () => command('xterm'),
  'x11-utils': () => command('xprop'),
  xclip: () => command('xclip'),
  imagemagick: () => command('import'),
  'poppler-utils': () => command('pdftotext'),
  ffmpeg: () => command('ffprobe'),
  gifsicle: () => command('gifsicle'),
  sox: () => command('sox'),
  'libreoffice-writer': () => command('lowriter'),
  trayer: () => command('trayer'),
  'libglib2.0-bin': () => command('gio'),
  'gnome-keyring': () => command('gnome-keyring-daemon'),
  'libreoffice-impress': () => command('loimpress'),
  'libxml2-utils': () => command('xmllint'),
  // What a real WordPress runs on; test/support/publishing/wordpress.ts fetches WordPress itself.
  'mariadb-server-core': () => command('mariadb-install-db'),
  'mariadb-client-core': () => command('mariadb'),
  'php-cli': () => command('php'),
  'php-mysql': () => phpModule('mysqli'),
  'php-gd': () => phpModule('gd'),
  'php-xml': () => phpModule('dom'),
  'php-getid3': () => existsSync('/usr/share/php/getid3'),
  'libjs-underscore': () => existsSync('/usr/share/javascript/underscore'),
};

export const tools = { forCompiling, forRunning, forVirtualDisplay, forTesting };

/** Installs what is missing as root on Debian; anyone else is told what to install. */
export function installTools(...groups) {
  const missing = Object.entries(Object.assign({}, ...groups)).flatMap(([name, found]) =>
    found() ? [] : [name],
  );
  if (missing.length === 0) return;
  if (process.getuid() === 0 && command('apt-get')) {
    console.log(`Installing ${missing.join(', ')}`);
    let reason = '';
    const aptGet = (...args) => {
      const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
      const { status, stderr } = spawnSync('apt-get', args, { env, stdio: ['ignore', 'ignore', 'pipe'] });
      reason = String(stderr);
      return status === 0;
    };
    const install = () => aptGet('install', '-y', '--no-install-recommends', ...missing);
    if (install() || (aptGet('update') && install())) return;
    console.error(reason);
  }
  console.error(`Dovra needs programs that this computer lacks. Install them, on Debian or Ubuntu with:
  sudo apt-get install ${missing.join(' ')}`);
  process.exit(1);
}
