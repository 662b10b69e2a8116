import type { PublishSettings, PublishTarget } from '@shared/publish';
import { notionId, siteUrl } from '@shared/publish/addresses';
import { lacksOrganization, ninjaHost } from '@shared/publish/ninjaone';
import type { PublishClient, PublishContext } from './client';
import { confluence } from './confluence';
import { notion } from './notion';
import { wordpress } from './wordpress';

export function publisher(target: Exclude<PublishTarget, 'ninjaone'>, ctx: PublishContext): PublishClient {
  return { notion, confluence, wordpress }[target](ctx);
}

/** Whether everything but the credential is set. */
export function targetReady(target: PublishTarget, s: PublishSettings): boolean {
  switch (target) {
    case 'ninjaone':
      return ninjaHost(s.ninjaone.host) !== null && !lacksOrganization(s.ninjaone);
    case 'notion':
      return notionId(s.notion.parentId) !== null;
    case 'confluence':
      return Boolean(siteUrl(s.confluence.site) && s.confluence.email.trim() && s.confluence.spaceKey.trim());
    case 'wordpress':
      return Boolean(siteUrl(s.wordpress.site) && s.wordpress.user.trim());
  }
}
