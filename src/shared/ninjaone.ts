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
  mirrorFolders: true,
  format: 'pdf',
  images: 'unknown',
  articleStyle: defaultNinjaArticleStyle,
};
