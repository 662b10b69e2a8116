import { PlainError } from '../errors';

/** A failure in dealing with the online service, worded for the person. */
export class CloudError extends PlainError {
  override name = 'CloudError';
  constructor(
    message: string,
    /** The HTTP status, when there was an answer. */
    readonly status?: number,
    /** The service's error code, when the answer named one. */
    readonly code?: string,
  ) {
    super(message);
  }
}

export const hasCode = (error: unknown, code: string) => error instanceof CloudError && error.code === code;

export const unreachable = () =>
  new CloudError('Couldn’t reach Dovra Cloud. Check your connection and try again.');

/** A successful answer that lacks what was asked for, such as the page of a captive portal. */
export const unreadable = () =>
  new CloudError('Dovra Cloud sent an answer Dovra couldn’t read. Try again in a minute.', 200);
