/** The file at the root of a built website that lists its other files. */
export const SITE_MANIFEST = 'dovra-site.json';
export const SITE_FORMAT = 'dovra-site';

export interface SiteManifestFile {
  /** Relative to the root, with "/" between folders. */
  path: string;
  size: number;
  /** Lower-case hex. */
  sha256: string;
}
