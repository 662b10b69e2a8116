import { existsSync, statSync } from 'node:fs';
import { extname, isAbsolute, normalize, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Session, WebContents } from '@platform';

/** What counts as one of the application's own pages. */
export interface AppOrigin {
  rendererDir: string;
  /** The address of a development page server; never in an installed copy. */
  devServer: string | null;
}

export function isAppUrl(address: string | null | undefined, origin: AppOrigin): boolean {
  if (!address) return false;
  try {
    const url = new URL(address);
    if (origin.devServer && url.origin === new URL(origin.devServer).origin) return true;
    if (url.protocol !== 'file:') return false;
    const folder = resolve(origin.rendererDir).toLowerCase() + sep;
    return fileURLToPath(url).toLowerCase().startsWith(folder);
  } catch {
    return false;
  }
}

const EXTERNAL_SCHEMES = ['https:', 'http:', 'mailto:'];

function isSafeExternalUrl(address: string): boolean {
  return URL.canParse(address) && EXTERNAL_SCHEMES.includes(new URL(address).protocol);
}

/** Hands an address to the system's browser or mail program. */
export async function openLink(address: string, open: (address: string) => Promise<void>): Promise<void> {
  if (!isSafeExternalUrl(address)) throw new Error('Only web and email links can be opened.');
  await open(address);
}

interface PageGuards {
  origin: AppOrigin;
  openExternal: (address: string) => void;
}

/** Keeps a page where it belongs; outside links go to the system instead. */
export function guardWebContents(host: WebContents, { origin, openExternal }: PageGuards): void {
  const openOutside = (address: string) => {
    if (isSafeExternalUrl(address)) openExternal(address);
  };
  const stay = (event: { url: string; preventDefault(): void }) => {
    if (isAppUrl(event.url, origin)) return;
    event.preventDefault();
    openOutside(event.url);
  };
  host.setWindowOpenHandler(openOutside);
  host.on('will-navigate', stay);
  host.on('will-redirect', stay);
}

const ALLOWED_PERMISSIONS = [
  'display-capture',
  'media',
  'clipboard-read',
  'clipboard-sanitized-write',
  'fullscreen',
];

export function guardSession(session: Session, origin: AppOrigin): void {
  const allowed: Parameters<Session['setPermissionRequestHandler']>[0] = (request) =>
    ALLOWED_PERMISSIONS.includes(request.permission) &&
    isAppUrl(request.requestingUrl ?? request.contents?.getURL(), origin);
  session.setPermissionRequestHandler(allowed);
  session.setPermissionCheckHandler(allowed);
}

/** Documents that may be opened or shown; programs and scripts are never among them. */
const OPENABLE = [
  '.pdf',
  '.docx',
  '.pptx',
  '.html',
  '.htm',
  '.md',
  '.json',
  '.mp4',
  '.gif',
  '.png',
  '.jpg',
  '.jpeg',
  '.webp',
  '.txt',
  '.csv',
  '.zip',
  '.dovra',
  '.dovra-backup',
  '.dovra-design',
];

/** Opening a network path would send the person's sign-in to that computer. */
const isNetworkPath = (path: string) => /^[\\/]{2}/.test(path);

export function isSafeToOpen(path: unknown): boolean {
  if (typeof path !== 'string' || path === '' || path.includes('\0')) return false;
  if (isNetworkPath(path) || !isAbsolute(path) || isNetworkPath(normalize(path))) return false;
  try {
    if (!existsSync(path)) return false;
    return statSync(path).isDirectory() || OPENABLE.includes(extname(path).toLowerCase());
  } catch {
    return false;
  }
}
