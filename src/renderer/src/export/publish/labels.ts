import type { PublishSettings, PublishTarget } from '@shared/publish';
import { baseFolder, type NinjaSettings } from '@shared/publish/ninjaone';

/** What a guide can become in NinjaOne. */
export const FORMATS = [
  { value: 'article', label: 'Article' },
  { value: 'pdf', label: 'PDF file' },
  { value: 'docx', label: 'Word file' },
] as const;

/** Where a new page goes when the person chooses nothing. */
export function defaultParentLabel(target: PublishTarget, s: PublishSettings): string {
  switch (target) {
    case 'ninjaone':
      if (s.ninjaone.kb === 'global') return 'Global knowledge base';
      return s.ninjaone.organizationName || 'The organization set in Settings';
    case 'notion':
      return s.notion.parentId ? 'The page set in Settings' : 'Choose a page';
    case 'confluence':
      return `${s.confluence.spaceKey} (${s.confluence.parentId ? 'under the page set in Settings' : 'top level'})`;
    case 'wordpress':
      return s.wordpress.parentId ? 'The page set in Settings' : 'Top level';
  }
}

export function ninjaFolderLabel(settings: NinjaSettings): string {
  return (
    (baseFolder(settings).join(' › ') || 'top level') +
    (settings.mirrorFolders ? ', then the guide’s Dovra folders' : '')
  );
}
