import type { ExportDocument } from './export/document';
import {
  defaultNinjaSettings,
  type NinjaArticleStyle,
  type NinjaFormat,
  type NinjaSettings,
} from './ninjaone';
import type { SavedSiteScope } from './siteScope';

export type PublishTarget = 'ninjaone' | 'notion' | 'confluence' | 'wordpress';

export interface PublishSettings {
  ninjaone: NinjaSettings;
  notion: { parentId: string };
  confluence: { site: string; email: string; spaceKey: string; parentId: string };
  wordpress: {
    site: string;
    user: string;
    type: 'page' | 'post';
    status: 'draft' | 'publish';
    parentId: string;
  };
  /** The hosted help center published to last, and what each one covers. */
  cloud: { site: string; scopes: SavedSiteScope[] };
}

export const defaultPublishSettings: PublishSettings = {
  ninjaone: defaultNinjaSettings,
  notion: { parentId: '' },
  confluence: { site: '', email: '', spaceKey: '', parentId: '' },
  wordpress: { site: '', user: '', type: 'page', status: 'draft', parentId: '' },
  cloud: { site: '', scopes: [] },
};

/** Where a NinjaOne document went. */
export interface NinjaDestination {
  parentId: string;
  parentName: string;
  folder: string;
}

/** Where a guide was last published to one target, so that the next time updates that page. */
export interface PublishedRecord {
  id: string;
  url: string;
  at: string;
  title: string;
  format?: NinjaFormat;
  /** Names the NinjaOne account. */
  connection?: string;
  destination?: NinjaDestination;
}

export interface PublishImage {
  /** The file's name within the export, without its folder. */
  name: string;
  bytes: Uint8Array;
  mime: string;
  width: number;
  height: number;
}

export interface PublishJob {
  target: PublishTarget;
  guideId: string;
  title: string;
  doc: ExportDocument;
  images: PublishImage[];
  mode: 'new' | 'update';
  /** The token of an existing NinjaOne document to replace. */
  replaceToken?: string;
  /** Where a new page goes; absent means the place in the settings. */
  parentId?: string;
  parentName?: string;
  numbering: boolean;
  intro: boolean;
  format?: NinjaFormat;
  file?: { name: string; bytes: Uint8Array; mime: string };
  /** Titles of the guide's library folders, outermost first. */
  folders?: string[];
  /** An exact knowledge-base folder to use again. */
  folder?: string;
  articleStyle?: NinjaArticleStyle;
}

export interface PublishResult {
  id: string;
  /** Empty when the target gave none. */
  url: string;
  updated: boolean;
  warning?: string;
  connection?: string;
  destination?: NinjaDestination;
}

export interface PublishStatus {
  secrets: Record<PublishTarget, boolean>;
  /** A credential is stored and the target's settings are complete. */
  ready: Record<PublishTarget, boolean>;
}

export interface DestinationOption {
  id: string;
  title: string;
  detail?: string;
}
