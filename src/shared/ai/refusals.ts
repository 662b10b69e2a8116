export const KEY_REJECTED = 'rejected the API key';
export const RATE_LIMITED = 'is rate limiting requests';

/** Whether the next request would fail the same way. Pages get only the sentence of a failure. */
export const isRefusal = (message: string) =>
  [KEY_REJECTED, RATE_LIMITED].some((words) => message.includes(words));
