// Opens the application on a library of its own, with pages that reload when their sources change.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { fileURLToPath } from 'node:url';
import { install } from './lib/packages.mjs';

const here = (path) => fileURLToPath(new URL(`../${path}`, import.meta.url));

install([]);
const { createServer, loadConfigFromFile, runnerImport } = await import('vite');
const { config } = await loadConfigFromFile(
  { command: 'serve', mode: 'development' },
  here('vite.config.ts'),
);
const { module: twins } = await runnerImport(here('src/platform/bridge/twins.ts'));

const server = await createServer({
  ...config,
  configFile: false,
  // React's plugin is left out: its fast refresh needs an inline script, which the page policy refuses.
  plugins: [
    {
      name: 'private-schemes',
      // The core does this for pages that it loads from disk.
      transformIndexHtml: (html) => twins.admitTwins(html, html.match(/vl-[a-z]+(?=:)/g) ?? []),
    },
  ],
  server: { host: 'localhost' },
});
await server.listen();

const app = spawn(process.execPath, [here('scripts/start.mjs'), ...process.argv.slice(2)], {
  stdio: 'inherit',
  env: {
    VANTORELLE_USER_DATA: here('.cache/dev-library'),
    ...process.env,
    NODE_ENV: undefined,
    NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ''} --enable-source-maps`,
    VANTORELLE_PAGE_SERVER: server.resolvedUrls.local[0],
  },
});
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => app.kill(signal));
const [code] = await once(app, 'exit');
await server.close();
process.exit(code ?? 1);
