import type { ServedApi } from '@shared/api';
import type { UpdateService } from '../updates';

export function updateOperations(updates: UpdateService): ServedApi['updates'] {
  return {
    state: () => updates.get(),
    check: () => updates.check(),
    install: () => updates.install(),
  };
}
