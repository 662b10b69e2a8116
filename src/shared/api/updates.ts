import type { UpdateState } from '../updates';
import { operations } from './operations';

export interface UpdatesApi {
  state(): Promise<UpdateState>;
  check(): Promise<UpdateState>;
  install(): Promise<void>;
}

export const updatesMethods = operations<UpdatesApi>()('state', 'check', 'install');
