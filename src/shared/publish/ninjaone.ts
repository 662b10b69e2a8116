import { cutText, objectOrNull, oneOf } from '../json';
import { isLocal, isSecure } from './addresses';

export type NinjaFormat = 'article' | 'pdf' | 'docx';

/** The look of text articles. */
export interface NinjaArticleStyle {
  font: 'system-ui' | 'sans-serif' | 'serif' | 'monospace';
  spacing: 'compact' | 'comfortable' | 'roomy';
  accent: string;
  textSize: 12 | 14 | 16 | 18;
  headingSize: 18 | 20 | 22 | 24;
  dividers: boolean;
  callouts: 'filled' | 'outline';
}

export interface NinjaSettings {
  /** The instance's origin, or empty. */
  host: string;
  /** An API client's own credentials, or a person's sign-in in the browser. */
  auth: 'client' | 'signin';
  kb: 'global' | 'organization';
  /** 0 for none. */
  organizationId: number;
  organizationName: string;
  folder: string;
  /** The folder's names as they were clicked. They count only while `folder` still shows them. */
  clickedFolder: string[];
  /** Add the guide's library folders below `folder`. */
  mirrorFolders: boolean;
  format: NinjaFormat;
  /** What the instance was last seen to do with pictures in articles. */
  images: 'unknown' | 'kept' | 'dropped';
  articleStyle: NinjaArticleStyle;
}

export interface NinjaConnectRequest {
  host: string;
  auth: NinjaSettings['auth'];
  clientId: string;
  clientSecret: string;
}

export interface NinjaDiagnoseOptions {
  /** An article with a picture that the person made in NinjaOne. */
  articleName?: string;
  /** Leave the test article in place. */
  keep: boolean;
}

export interface NinjaDocumentRow {
  id: string;
  title: string;
  folder: boolean;
  kind: string;
}

/** An existing document chosen to be published over. */
export interface NinjaDocumentSelection {
  token: string;
  id: string;
  title: string;
  /** "global" or "org:" and the organization's id. */
  where: string;
  folderPath: string;
  /** An article written in NinjaOne, not an uploaded file. */
  native: boolean;
}

export const defaultNinjaArticleStyle: NinjaArticleStyle = {
  font: 'system-ui',
  spacing: 'comfortable',
  accent: '#1f66dd',
  textSize: 14,
  headingSize: 20,
  dividers: true,
  callouts: 'filled',
};

export const defaultNinjaSettings: NinjaSettings = {
  host: '',
  auth: 'client',
  kb: 'global',
  organizationId: 0,
  organizationName: '',
  folder: 'Dovra',
  clickedFolder: [],
  mirrorFolders: true,
  format: 'pdf',
  images: 'unknown',
  articleStyle: defaultNinjaArticleStyle,
};

export const NINJA_INSTANCES = [
  { id: 'us', label: 'United States', host: 'app.ninjarmm.com' },
  { id: 'us2', label: 'United States 2', host: 'us2.ninjarmm.com' },
  { id: 'ca', label: 'Canada', host: 'ca.ninjarmm.com' },
  { id: 'eu', label: 'Europe', host: 'eu.ninjarmm.com' },
  { id: 'oc', label: 'Oceania', host: 'oc.ninjarmm.com' },
] as const;

export const NINJA_SAMPLE_HOST = NINJA_INSTANCES[3].host;
export const NINJA_DOMAINS = ['ninjarmm.com', 'ninjaone.com'];

export const NINJA_REDIRECT_PORT = 47821;
/** Registered in the person's client app, so it must never change. */
export const NINJA_REDIRECT_URI = `http://localhost:${NINJA_REDIRECT_PORT}/ninjaone/callback`;
export const NINJA_SCOPES = 'monitoring management';

const SCHEME = /^[a-z][a-z0-9+.-]*:\/\//i;
const DOTTED_HOST = /^[a-z0-9-]+(?:\.[a-z0-9-]+)+$/i;

/** The instance's origin out of whatever address a person pastes, or null when it cannot be one. */
export function ninjaHost(text: string): string | null {
  const typed = text.trim();
  const address = SCHEME.test(typed) ? typed : `https://${typed}`;
  if (!URL.canParse(address)) return null;
  const url = new URL(address);
  const named = isLocal(url) || DOTTED_HOST.test(url.hostname);
  return isSecure(url) && named && !url.username && !url.password ? url.origin : null;
}

/** A complete style out of any value; what is not allowed takes its default. */
export function normalizeNinjaArticleStyle(value: unknown): NinjaArticleStyle {
  const raw = objectOrNull(value) ?? {};
  const base = defaultNinjaArticleStyle;
  const { accent } = raw;
  return {
    font: oneOf(raw.font, ['system-ui', 'sans-serif', 'serif', 'monospace'], base.font),
    spacing: oneOf(raw.spacing, ['compact', 'comfortable', 'roomy'], base.spacing),
    accent: typeof accent === 'string' && /^#[0-9a-f]{6}$/i.test(accent) ? accent : base.accent,
    textSize: oneOf(raw.textSize, [12, 14, 16, 18], base.textSize),
    headingSize: oneOf(raw.headingSize, [18, 20, 22, 24], base.headingSize),
    dividers: raw.dividers !== false,
    callouts: oneOf(raw.callouts, ['filled', 'outline'], base.callouts),
  };
}

const hostName = (origin: string) => (URL.canParse(origin) ? new URL(origin).hostname : null);

export function isNinjaDomain(origin: string): boolean {
  const name = hostName(origin);
  return NINJA_DOMAINS.some((domain) => name === domain || name?.endsWith(`.${domain}`));
}

export function instanceLabel(origin: string): string {
  const name = hostName(origin);
  return NINJA_INSTANCES.find(({ host }) => host === name)?.label ?? name ?? origin;
}

export function folderParts(path: string): string[] {
  return path
    .split(/[/|\\]/)
    .map((part) => part.trim())
    .filter(Boolean);
}

export const folderText = (names: readonly string[]) => names.join(' / ');

/** The names of the settings' folder. A clicked name may hold the signs that part a typed path. */
export function baseFolder({ folder, clickedFolder }: Pick<NinjaSettings, 'folder' | 'clickedFolder'>) {
  return folderText(clickedFolder) === folder ? clickedFolder : folderParts(folder);
}

/** NinjaOne's form of a folder path, "A|B|C"; empty for the top level. Names of a list are taken whole. */
export function ninjaFolderPath(
  base: string | readonly string[],
  guideFolders: readonly string[] = [],
): string {
  const mirrored = guideFolders.map((title) => title.replace(/[/|\\]/g, '-').trim()).filter(Boolean);
  const names = typeof base === 'string' ? folderParts(base) : base;
  return [...names, ...mirrored].map((part) => cutText(part, 120)).join('|');
}

export function ninjaFileName(title: string, format: 'pdf' | 'docx'): string {
  const name = title.replace(/[<>:"/\\|?*\u0000-\u001f\s]+/g, ' ').trim();
  return `${cutText(name, 150) || 'Guide'}.${format}`;
}

/** The knowledge base of the settings: "global", or "org:" and the organization's id. */
export function settingsWhere({ kb, organizationId }: NinjaSettings): string {
  return kb === 'organization' && organizationId > 0 ? `org:${organizationId}` : 'global';
}

export function lacksOrganization({ kb, organizationId }: NinjaSettings): boolean {
  return kb === 'organization' && organizationId === 0;
}
