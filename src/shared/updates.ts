type UpdateStatus =
  'unsupported' | 'managed' | 'idle' | 'checking' | 'current' | 'downloading' | 'ready' | 'error';

export interface UpdateState {
  status: UpdateStatus;
  /** The running version. */
  version: string;
  available?: string;
  percent?: number;
  checkedAt?: string;
  message?: string;
}
