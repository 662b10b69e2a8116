import type { ExportDocument } from '../export/document';
import type { SavedSiteScope } from '../site/siteScope';
import {
  defaultNinjaSettings,
  type NinjaArticleStyle,
  type NinjaFormat,
  type NinjaSettings,
} from './ninjaone';

export type PublishTarget = 'ninjaone' | 'notion' | 'confluence' | 'wordpress';

interface PublishTargetInfo {
  target: PublishTarget;
  label: string;
  description: string;
  /** What the target calls its credential. */
  secret: string;
  help: string;
  helpUrl: string;
}

/** In the order in which they are shown. */
export const PUBLISH_TARGETS: readonly PublishTargetInfo[] = [
  {
    target: 'ninjaone',
    label: 'NinjaOne',
    description:
      'Your guides in NinjaOne Documentation’s Knowledge Base, for everyone or one organization: as a PDF or Word file with every screenshot, or as a text article.',
    secret: 'API client',
    help: 'Create an API client in NinjaOne (Administration → Apps → API), then connect it here.',
    helpUrl: 'https://www.ninjaone.com/docs/application-programming-interface-api/oauth-token-configuration/',
  },
  {
    target: 'notion',
    label: 'Notion',
    description: 'A page with headings, callouts and screenshots, under a page you choose.',
    secret: 'Integration secret',
    help: 'Create an internal integration, copy its secret, then share the parent page with the integration (••• → Connections).',
    helpUrl: 'https://www.notion.so/profile/integrations',
  },
  {
    target: 'confluence',
    label: 'Confluence',
    description: 'A Confluence Cloud page in a space, with screenshots attached.',
    secret: 'API token',
    help: 'Create an API token for your Atlassian account and use it with your sign-in email.',
    helpUrl: 'https://id.atlassian.com/manage-profile/security/api-tokens',
  },
  {
    target: 'wordpress',
    label: 'WordPress',
    description: 'A page or post, with screenshots in the media library.',
    secret: 'Application password',
    help: 'In WordPress, open Users → Profile → Application Passwords and add one for Dovra.',
    helpUrl: 'https://developer.wordpress.org/advanced-administration/security/application-passwords/',
  },
];

export function targetInfo(target: PublishTarget): PublishTargetInfo {
  return PUBLISH_TARGETS.find((info) => info.target === target)!;
}

export function targetLabel(target: PublishTarget): string {
  return targetInfo(target).label;
}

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
interface NinjaDestination {
  parentId: string;
  parentName?: string;
  folder: string;
}

/** Where a guide was last published to one target, so that the next time updates that page. */
export interface PublishedRecord {
  id: string;
  url: string;
  at: string;
  title: string;
  format?: NinjaFormat;
  /** Names the NinjaOne account, or the site of a page whose address does not. */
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
  /** By which the page can cancel it. */
  id?: string;
  target: PublishTarget;
  guideId: string;
  /** The guide's change time when its content was read. */
  guideUpdatedAt?: string;
  title: string;
  doc: ExportDocument;
  images: PublishImage[];
  mode: 'new' | 'update';
  /** The page that was recorded when the mode was chosen, or empty. One that is recorded since then is updated. */
  recordedId?: string;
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
