/** The address of the online service that is built into the application; none is. */
export const accountUrl = (): string | null => null;

/** Follows a help center's name in its address. A reserved name, for as long as no service is built in. */
export const CLOUD_SITE_DOMAIN = 'dovra.example';

export const CLOUD_TOKEN_PREFIX = 'dvr_';
export const CLOUD_TOKEN = new RegExp(`^${CLOUD_TOKEN_PREFIX}[\\w-]{20,100}$`);

export interface CloudStatus {
  connected: boolean;
  /** The beginning of the stored token. */
  hint: string;
}

export interface CloudSite {
  name: string;
  url: string;
  /** Something has been published to it. */
  live: boolean;
  /** Only people whom its owner allows can read it. */
  private?: boolean;
  /** The page where its owner changes who can read it. */
  manage?: string;
}

export interface CloudAccount {
  sites: CloudSite[];
}

export interface SiteDeployment {
  /** By which the page can cancel it. */
  id?: string;
  site: string;
  /** The path of the built website's first page. */
  index: string;
}

export interface CloudPublishResult {
  url: string;
  /** Files the service did not have yet. */
  uploaded: number;
  files: number;
  bytes: number;
}

export interface CloudBackupEntry {
  id: string;
  takenAt: string;
  auto: boolean;
  /** Null when the uploading computer did not know. */
  guides: number | null;
  steps: number | null;
  /** Bytes, encrypted and plain. */
  size: number;
  plainSize: number;
  device: string;
}

export interface CloudBackupList {
  backups: CloudBackupEntry[];
  usedBytes: number;
  limitBytes: number | null;
}

export interface CloudBackupStatus {
  enabled: boolean;
  connected: boolean;
  uploading: boolean;
  lastUploadAt: string | null;
  lastError: string | null;
}

/** The characters of a help center's name; the service also refuses two hyphens in a row. */
export const CLOUD_SITE_NAME = /^[a-z0-9][a-z0-9-]{1,38}[a-z0-9]$/;

/** A help center's name in its stored form, or null when the service would refuse it. */
export function cloudSiteName(text: string): string | null {
  const name = text.trim().toLowerCase();
  return CLOUD_SITE_NAME.test(name) && !name.includes('--') ? name : null;
}
