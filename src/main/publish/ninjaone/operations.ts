import type { ServedApi } from '@shared/api';
import type { Db } from '../../db/database';
import { requireGuide } from '../records';
import { check } from './check';
import type { NinjaConnection } from './connection';
import { diagnose } from './diagnose';
import { browse, folders } from './folders';
import { selectDocument } from './selections';

export function ninjaOperations(db: Db, ninja: NinjaConnection): ServedApi['ninjaone'] {
  return {
    connect: (request) => ninja.connect(request),
    disconnect: () => ninja.setSecret(null),
    clientId: () => ninja.storedSecret()?.clientId ?? '',
    check: () => check(ninja.context()),
    diagnose: (options) => diagnose(ninja.context(), options),
    folders: (where, path) => folders(ninja.context(), where, path),
    browse: (where, path) => browse(ninja.context(), where, path),
    selectDocument(guideId, where, path, documentId) {
      requireGuide(db, guideId);
      return selectDocument(ninja.context(), guideId, where, path, documentId);
    },
  };
}
