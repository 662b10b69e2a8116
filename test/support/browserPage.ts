import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build, loadConfigFromFile, type Rollup } from 'vite';
import { admitTwins, fromTwin } from '../../src/platform/bridge/twins';

/** Benchmarks run this code from another folder than tests do. */
function projectRoot(folder = dirname(fileURLToPath(import.meta.url))): string {
  return existsSync(join(folder, 'vite.config.ts')) ? folder : projectRoot(dirname(folder));
}

const root = projectRoot();
const HOST = 'https://page.test/';

/** Builds a page script as the application's pages are built, in memory. */
async function bundle(entry: string, mode: string): Promise<Map<string, string | Uint8Array>> {
  const loaded = await loadConfigFromFile({ command: 'build', mode }, join(root, 'vite.config.ts'));
  const config = loaded?.config;
  const { output } = (await build({
    ...config,
    configFile: false,
    mode,
    logLevel: 'error',
    build: { ...config?.build, write: false, rollupOptions: { input: join(root, entry) } },
  })) as Rollup.RollupOutput;
  const files = new Map(
    output.map((part) => [part.fileName, part.type === 'chunk' ? part.code : part.source] as const),
  );
  const styles = output.filter((part) => part.fileName.endsWith('.css'));
  const script = output.find((part) => part.type === 'chunk' && part.isEntry);
  const head = [
    '<!doctype html><html lang="en"><meta charset="utf-8">',
    pagePolicy(),
    ...styles.map((part) => `<link rel="stylesheet" href="${part.fileName}">`),
    `<script type="module" src="${script?.fileName}"></script>`,
  ];
  return files.set('', `${head.join('')}<div id="root"></div></html>`);
}

function pagePolicy(): string {
  const page = readFileSync(join(root, 'src/renderer/index.html'), 'utf8');
  const policy = /<meta\s+http-equiv="Content-Security-Policy"[^>]*>/.exec(page)?.[0];
  if (!policy) throw new Error('The application page has no policy');
  return admitTwins(policy, ['vl-img']);
}

const MEDIA_TYPES: Record<string, string> = {
  js: 'text/javascript',
  mjs: 'text/javascript',
  css: 'text/css',
  png: 'image/png',
};

export interface BrowserPage {
  browser: Browser;
  page: Page;
  /** What the image addresses answer, by "<guideId>/<file>". Others are not found. */
  pictures: Map<string, Uint8Array>;
  /** What the page reported as errors. */
  errors: string[];
}

/** Runs a script of the project in the machine's browser, under the policy of the application's pages. */
export async function openBrowserPage(entry: string, mode = 'development'): Promise<BrowserPage> {
  const files = await bundle(entry, mode);
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
  const page = await browser.newPage({ viewport: { width: 1280, height: 720 } });
  const pictures: BrowserPage['pictures'] = new Map();
  const errors: string[] = [];
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()));
  page.on('pageerror', (error) => errors.push(String(error)));
  await page.route('**/*', (route, request) => {
    const [address = ''] = fromTwin(request.url()).split('?');
    const picture = /^vl-img:\/\/(.*)/.exec(address)?.[1];
    const body = picture ? pictures.get(decodeURIComponent(picture)) : files.get(address.slice(HOST.length));
    const headers = { 'Access-Control-Allow-Origin': '*' };
    if (body === undefined) return route.fulfill({ status: 404, body: 'Not found', headers });
    const contentType = MEDIA_TYPES[address.split('.').at(-1) ?? ''] ?? 'text/html';
    return route.fulfill({ body: typeof body === 'string' ? body : Buffer.from(body), contentType, headers });
  });
  await page.goto(HOST);
  return { browser, page, pictures, errors };
}
