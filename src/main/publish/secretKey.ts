import type { PublishTarget } from '@shared/publish';

/** The entry of the key store that holds a target's credential. */
export const secretKey = (target: PublishTarget) => `publish-${target}`;
