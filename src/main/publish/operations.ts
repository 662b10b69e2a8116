import type { ServedApi } from '@shared/api';
import {
  PUBLISH_TARGETS,
  type PublishJob,
  type PublishResult,
  type PublishStatus,
  type PublishTarget,
  targetInfo,
} from '@shared/publish';
import { Turns } from '@shared/turns';
import { GuideRepo } from '../db/guides';
import { jobs, soonAfterCancel } from '../service/cancellableJobs';
import type { PublishUses } from '.';
import { publisher, targetReady } from './clients';
import type { PublishClient } from './clients/client';
import { PublishError, type Transport } from './http';
import type { NinjaConnection } from './ninjaone/connection';
import { requireGuide, writeRecord } from './records';
import { secretKey } from './secretKey';

/** The key store holds other secrets too, which a page must not reach by naming them. */
function known(target: PublishTarget): PublishTarget {
  if (!targetInfo(target)) throw new PublishError('Dovra can’t publish there.');
  return target;
}

export function publishOperations(
  uses: PublishUses,
  transport: Transport,
  ninja: NinjaConnection,
): ServedApi['publish'] {
  const { db, secrets } = uses;
  const turns = new Turns();

  function publisherFor(target: PublishTarget, signal?: AbortSignal): PublishClient {
    if (target === 'ninjaone') return ninja.client(signal);
    const secret = secrets.get(secretKey(known(target)));
    if (!secret)
      throw new PublishError(
        `Add your ${targetInfo(target).secret.toLowerCase()} in Settings → Integrations first.`,
      );
    const settings = uses.settings.get().publish;
    return publisher(target, { ...transport, signal, settings, secret, notionApi: uses.notionAddress });
  }

  async function publish(sent: PublishJob, signal: AbortSignal): Promise<PublishResult> {
    const guide = requireGuide(db, sent.guideId);
    const previous = (sent.mode === 'update' && guide.settings.published[known(sent.target)]) || null;
    const toNinja = sent.target === 'ninjaone';
    if (sent.mode === 'update' && !previous && !(toNinja && sent.replaceToken))
      throw new PublishError('This guide hasn’t been published there yet');
    const job = {
      ...sent,
      guideUpdatedAt: sent.guideUpdatedAt ?? guide.updatedAt,
      format: toNinja ? (sent.format ?? uses.settings.get().publish.ninjaone.format) : undefined,
    };
    const result = await publisherFor(job.target, signal).publish(job, previous);
    writeRecord(db, job, result);
    uses.changed();
    return result;
  }

  return {
    status() {
      const settings = uses.settings.get().publish;
      const status = { secrets: {}, ready: {} } as PublishStatus;
      for (const { target } of PUBLISH_TARGETS) {
        status.secrets[target] = secrets.has(secretKey(target));
        status.ready[target] = status.secrets[target] && targetReady(target, settings);
      }
      return status;
    },

    setSecret(target, secret) {
      if (target === 'ninjaone') ninja.setSecret(secret);
      else secrets.set(secretKey(known(target)), secret);
    },

    test: (target) => publisherFor(target).test(),
    destinations: (target, query, refresh) => publisherFor(target).destinations(query, refresh),

    // While another publication of the guide makes its page, the next one waits, and then updates that page.
    publish(sent) {
      const pageOf = () => new GuideRepo(db).get(sent.guideId)?.settings.published[sent.target]?.id ?? '';
      const before = sent.recordedId ?? pageOf();
      const work = (signal: AbortSignal) =>
        new Promise<PublishResult>((resolve, reject) => {
          const leaveQueue = () => reject(signal.reason);
          signal.addEventListener('abort', leaveQueue);
          const begin = () => {
            signal.removeEventListener('abort', leaveQueue);
            signal.throwIfAborted();
            return publish(pageOf() === before ? sent : { ...sent, mode: 'update' }, signal);
          };
          turns.run(`${sent.target} ${sent.guideId}`, begin).then(resolve, reject);
        });
      return jobs.run(sent.id, (signal) => soonAfterCancel(work(signal), signal));
    },
  };
}
