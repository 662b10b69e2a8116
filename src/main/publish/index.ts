import type { ServedApi } from '@shared/api';
import type { TransferUses } from '../transfer';
import { unbuilt } from '../unbuilt';

export function createPublishApis(_uses: TransferUses): Pick<ServedApi, 'publish' | 'ninjaone'> {
  return { publish: unbuilt(), ninjaone: unbuilt() };
}
