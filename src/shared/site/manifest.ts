/** The file at the root of a built website that lists its other files. */
export const SITE_MANIFEST = 'dovra-site.json';
/** Names what an unfinished export has written so far. It lies in the folder too, which may be moved before the next one. */
export const SITE_UNFINISHED = '.dovra-site-unfinished';
export const SITE_FORMAT = 'dovra-site';

export const SITE_HOME = 'index.html';
export const SITE_STYLES = 'assets/site.css';
/** In the head of every page. It identifies a site whose export ended before the manifest was written. */
export const GENERATOR_TAG = '<meta name="generator" content="Dovra">';

export interface SiteManifestFile {
  /** Relative to the root, with "/" between folders. */
  path: string;
  size: number;
  /** Lower-case hex. */
  sha256: string;
}

export interface SiteFinishInfo {
  name: string;
  guides: number;
}

export interface SiteManifest extends SiteFinishInfo {
  format: typeof SITE_FORMAT;
  version: 1;
  generatedAt: string;
  files: SiteManifestFile[];
}
