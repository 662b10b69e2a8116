import { instanceLabel } from '@shared/publish/ninjaone';
import type { PublishClient } from '../clients/client';
import { api, type NinjaContext } from './context';
import { searchGlobal } from './documents';
import { destinations } from './organizations';
import { publish } from './publish';

export function ninjaPublisher(ctx: NinjaContext): PublishClient {
  return {
    async test() {
      await api(ctx, 'GET', '/v2/organizations?pageSize=1');
      await searchGlobal(ctx, 'Dovra connection check');
      const { host, auth } = ctx.account;
      return `${instanceLabel(host)} (${auth === 'signin' ? 'signed in' : 'API client'})`;
    },
    destinations: (query, refresh) => destinations(ctx, query, refresh),
    publish: (job, previous) => publish(ctx, job, previous),
  };
}
