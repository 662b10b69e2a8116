import { randomBytes, randomUUID } from 'node:crypto';
import type { CloudBackupEntry } from '@shared/cloud';
import type { CloudStandIn } from '.';
import { demand, demandFields, demandSealedSize, refuse } from './rules';
import type { StoredFile } from './storage';

export interface StoredBackup {
  entry: CloudBackupEntry;
  key: string;
  file: StoredFile;
  finished: boolean;
}

export function serveBackups(service: CloudStandIn): void {
  const { backups, storage } = service;
  const find = (id = '') => backups.get(id) ?? refuse(404, 'not_found', 'That backup is gone.');

  service.api('POST /backups', ({ json }) => {
    demandFields(json, {
      size: 'number',
      plainSize: 'number',
      takenAt: 'string',
      auto: 'boolean',
      guides: 'number?',
      steps: 'number?',
      device: 'string',
      app: 'string',
    });
    demandSealedSize(json);
    demand(!(json.guides < 0 || json.steps < 0), 'counts');
    service.demandRoom(json.size);
    const id = randomUUID();
    const key = randomBytes(32).toString('base64');
    const file = { size: json.size, sealed: true };
    backups.set(id, { entry: { id, guides: null, steps: null, ...json }, key, file, finished: false });
    return { id, key, upload: storage.uploadLink(file) };
  });

  service.api('POST /backups/:id/finish', ({ params }) => {
    const backup = find(params.id);
    demand(backup.file.path, 'the file has not arrived');
    backup.finished = true;
    return { backup: backup.entry };
  });

  service.api('GET /backups', () => ({
    backups: [...backups.values()].flatMap(({ entry, finished }) => (finished ? entry : [])).reverse(),
    ...service.usage(),
  }));

  service.api('GET /backups/:id', ({ params }) => {
    const { key, file, entry, finished } = find(params.id);
    demand(finished, 'unfinished');
    return { key, download: storage.downloadLink(file), backup: entry };
  });

  service.api('DELETE /backups/:id', ({ params }) => void backups.delete(find(params.id).entry.id));
}
