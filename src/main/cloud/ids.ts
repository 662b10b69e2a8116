import { isPlainName } from '@shared/transfer/package/guidePackage';
import { CloudError, unreadable } from './cloudError';

/** Ids come from the service or a page and go into request paths, so each is checked first. */

export function checkedId(id: unknown, refusal: string): string {
  if (typeof id !== 'string' || !/^[0-9a-f-]{36}$/i.test(id)) throw new CloudError(refusal);
  return id;
}

export const backupId = (id: unknown) => checkedId(id, 'That backup doesn’t exist.');

export const cloudId = (id: unknown) => checkedId(id, 'Dovra Cloud sent a guide id Dovra can’t use.');

/** An id of no fixed form, as long as it is one plain path component. */
export function pathId(id: unknown): string {
  const text = typeof id === 'number' ? String(id) : id;
  if (typeof text !== 'string' || !isPlainName(text)) throw unreadable();
  return text;
}
