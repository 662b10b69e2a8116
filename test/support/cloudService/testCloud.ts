import { randomUUID } from 'node:crypto';
import { onTestFinished } from 'vitest';
import { type Cloud, type CloudUses, createCloudApi } from '../../../src/main/cloud';
import { SECRET } from '../../../src/main/cloud/transport';
import { CloudStandIn } from '.';
import { visitSignInPage } from './signIn';

/** The stand-in service, for the running test. */
export async function testCloudService(): Promise<CloudStandIn> {
  const service = await new CloudStandIn().start();
  onTestFinished(() => service.close());
  return service;
}

/** A real client that is connected to the stand-in, and does not wait between the tries of an upload. */
export function testCloud(service: CloudStandIn, uses: Partial<CloudUses> = {}): Cloud {
  const secrets = new Map<string, string | null>([[SECRET, service.token]]);
  return createCloudApi({
    address: `${service.origin}/`,
    device: { id: randomUUID(), name: 'Büro 1' },
    secrets: {
      get: (name) => secrets.get(name) ?? null,
      set: (name, secret) => void secrets.set(name, secret),
    },
    workDir: '/nowhere',
    open: visitSignInPage,
    computer: 'office',
    backups: { folder: () => '/nowhere', find: () => null, adopt() {} },
    version: '1.2.3',
    autoEnabled: () => false,
    pause: async () => {},
    ...uses,
  });
}
