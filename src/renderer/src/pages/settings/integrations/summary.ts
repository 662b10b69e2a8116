import type { PublishSettings, PublishTarget } from '@shared/publish';
import { instanceLabel } from '@shared/publish/ninjaone';

const FORMAT_LABEL = { article: 'Article', pdf: 'PDF', docx: 'Word' };

export const hostOf = (address: string) => address.replace(/^https?:\/\//i, '').replace(/\/.*/, '');

/** The second line of a connected integration's card. */
export function summary(target: PublishTarget, settings: PublishSettings, ready: boolean): string {
  if (!ready) return 'Finish setting it up to publish';
  switch (target) {
    case 'ninjaone': {
      const { host, kb, organizationName, format } = settings.ninjaone;
      const base = kb === 'organization' ? organizationName || 'One organization' : 'Global knowledge base';
      return `${instanceLabel(host)} · ${base} · ${FORMAT_LABEL[format]}`;
    }
    case 'notion':
      return 'Publishes under the page you chose';
    case 'confluence':
      return `${hostOf(settings.confluence.site)} · space ${settings.confluence.spaceKey}`;
    case 'wordpress': {
      const { site, type, status } = settings.wordpress;
      // Sites of one host differ by their path.
      return `${site.replace(/^https?:\/\/|\/+$/gi, '')} · ${type}s as ${status === 'publish' ? 'published' : 'drafts'}`;
    }
  }
}
