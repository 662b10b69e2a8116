import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir, userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { eventually } from '../eventually';

const run = promisify(execFile);
const DEBS = fileURLToPath(new URL('../../../.cache/wordpress', import.meta.url));

/** Debian's packages are only unpacked: installing them would bring Apache. */
async function packageFiles(): Promise<string[]> {
  if (!existsSync(DEBS)) {
    mkdirSync(dirname(DEBS), { recursive: true });
    const cwd = mkdtempSync(`${DEBS}-`);
    const download = () =>
      run('apt-get', ['download', 'wordpress', 'wordpress-theme-twentytwentythree'], { cwd });
    await download().catch(() => run('apt-get', ['update']).then(download));
    try {
      renameSync(cwd, DEBS);
    } catch (error) {
      rmSync(cwd, { recursive: true });
      // Another test file has been quicker.
      if (!existsSync(DEBS)) throw error;
    }
  }
  return readdirSync(DEBS).map((name) => join(DEBS, name));
}

const config = (socket: string, origin: string) => `<?php
define('DB_NAME', 'wp'); define('DB_USER', 'root'); define('DB_PASSWORD', '');
define('DB_HOST', 'localhost:${socket}'); define('DB_CHARSET', 'utf8mb4');
define('WP_HOME', '${origin}'); define('WP_SITEURL', WP_HOME);
define('WP_ENVIRONMENT_TYPE', 'local'); // Allows application passwords over plain HTTP.
define('WP_HTTP_BLOCK_EXTERNAL', true); define('DISABLE_WP_CRON', true);
$table_prefix = 'wp_'; defined('ABSPATH') || define('ABSPATH', __DIR__ . '/');
require ABSPATH . 'wp-settings.php';`;

const INSTALL = `
define('WP_INSTALLING', true); $_SERVER['HTTP_HOST'] = '127.0.0.1';
function wp_new_blog_notification() {}
require 'wp-load.php'; require 'wp-admin/includes/upgrade.php';
wp_install('Test', 'admin', 'admin@example.com', false, '', wp_generate_password());
update_option('permalink_structure', '/%postname%/'); delete_option('rewrite_rules');
[$password] = WP_Application_Passwords::create_new_application_password(1, ['name' => 'test']);
echo WP_Application_Passwords::chunk_password($password);`;

export interface WordPress {
  origin: string;
  /** The application password of "admin", with its spaces. */
  password: string;
  /** A request to the REST interface as "admin". */
  // biome-ignore lint/suspicious/noExplicitAny: tests pick at whatever was answered
  rest(path: string, method?: string): Promise<any>;
}

/** A real WordPress on loopback, with a database server of its own. */
export async function startWordPress(atEnd: (stop: () => Promise<void>) => void): Promise<WordPress> {
  const folder = mkdtempSync(join(tmpdir(), 'dovra-wordpress-'));
  const servers: ChildProcess[] = [];
  atEnd(async () => {
    await Promise.all(servers.map((server) => server.kill('SIGKILL') && once(server, 'exit')));
    rmSync(folder, { recursive: true, force: true });
  });
  const env = { ...process.env, PATH: `${process.env.PATH}:/usr/sbin` };
  const serve = (...command: string[]) => {
    const server = spawn('setpriv', ['--pdeathsig', 'KILL', ...command], {
      env,
      stdio: ['ignore', 'ignore', 'pipe'],
    });
    servers.push(server);
    return server.stderr.resume();
  };

  for (const file of await packageFiles()) await run('dpkg', ['-x', file, folder]);
  for (const name of ['php', 'javascript'])
    symlinkSync(`/usr/share/${name}`, join(folder, 'usr/share', name));
  const site = join(folder, 'usr/share/wordpress');

  const socket = join(folder, 'db.sock');
  // A starting server deletes what others have in the folder for temporary files.
  const places = [`--datadir=${join(folder, 'db')}`, `--tmpdir=${folder}`];
  const database = ['--no-defaults', `--user=${userInfo().username}`, ...places];
  await run('mariadb-install-db', [...database, '--skip-test-db'], { env });
  serve('mariadbd', ...database, `--socket=${socket}`, '--skip-networking', '--skip-grant-tables');
  await eventually(() => run('mariadb', ['--no-defaults', '-S', socket, '-e', 'create database wp']));

  const [greeting] = await once(createInterface(serve('php', '-S', '127.0.0.1:0', '-t', site)), 'line');
  const origin = /http:\/\/[\d.:]+/.exec(greeting)![0];
  writeFileSync(join(site, 'wp-config.php'), config(socket, origin));
  const { stdout: password } = await run('php', ['-r', INSTALL], { cwd: site });

  const headers = { authorization: `Basic ${btoa(`admin:${password}`)}` };
  const rest = async (path: string, method = 'GET') =>
    (await fetch(`${origin}/wp-json/wp/v2${path}`, { method, headers })).json();
  return { origin, password, rest };
}
