import { objectOrNull, oneOf } from '../json';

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

const defaultNinjaArticleStyle: NinjaArticleStyle = {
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
  mirrorFolders: true,
  format: 'pdf',
  images: 'unknown',
  articleStyle: defaultNinjaArticleStyle,
};

const SCHEME = /^[a-z][a-z0-9+.-]*:\/\//i;
const DOTTED_HOST = /^[a-z0-9-]+(?:\.[a-z0-9-]+)+$/i;
const LOCAL_HOSTS = ['localhost', '127.0.0.1'];

/** The instance's origin out of whatever address a person pastes, or null when it cannot be one. */
export function ninjaHost(text: string): string | null {
  const typed = text.trim();
  const address = SCHEME.test(typed) ? typed : `https://${typed}`;
  if (!URL.canParse(address)) return null;
  const url = new URL(address);
  const local = LOCAL_HOSTS.includes(url.hostname);
  const secure = url.protocol === 'https:' || (local && url.protocol === 'http:');
  const named = local || DOTTED_HOST.test(url.hostname);
  return secure && named && !url.username && !url.password ? url.origin : null;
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
