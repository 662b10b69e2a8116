import { createHash } from 'node:crypto';

/** Burned pictures begin with what tells their origin. */
const BURNED = /^([\da-f]{32})-[\da-f]{32}\.\w+$/;

/** The same for a picture and for all that were made of it by hiding parts of it for good. */
export const originOfPicture = (picture: string): string =>
  BURNED.exec(picture)?.[1] ?? createHash('sha256').update(picture).digest('hex').slice(0, 32);
