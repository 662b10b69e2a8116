import { randomBytes, randomUUID } from 'node:crypto';
import type { CloudStandIn } from '.';
import { demand, demandFields, demandSealedSize, refuse } from './rules';
import type { StoredFile } from './storage';

const KEPT_REVISIONS = 10;

interface Revision {
  /** For a draft, the number it will get. */
  revision: number;
  createdAt: string;
  title: string;
  steps: number;
  device: string;
  file: StoredFile;
  /** Unset until the pictures were registered. */
  pictures?: StoredFile[];
}

export interface StoredGuide {
  id: string;
  /** One key for all revisions, so that a picture keeps its id. */
  key: string;
  deleted: boolean;
  /** Newest first. */
  revisions: Revision[];
  drafts: Map<string, Revision>;
  pictures: Map<string, StoredFile>;
}

function summary({ id, deleted, revisions }: StoredGuide) {
  const { title, steps, revision, createdAt } = revisions[0]!;
  return { id, title, steps, revision, updatedAt: createdAt, deleted };
}

const record = ({ revision, createdAt, device, steps, pictures, file }: Revision) => ({
  revision,
  createdAt,
  device,
  steps,
  pictures: pictures?.length,
  size: file.size,
});

function demandBase(guide: StoredGuide, base: number): void {
  if (base !== (guide.revisions[0]?.revision ?? 0))
    refuse(409, 'conflict', 'This guide changed on another computer.');
}

export function serveGuides(service: CloudStandIn): void {
  const { guides, storage } = service;

  function find(id = ''): StoredGuide {
    const guide = guides.get(id) ?? refuse(404, 'not_found', 'There is no such guide.');
    return guide.deleted ? refuse(410, 'deleted', 'This guide was removed from Dovra Cloud.') : guide;
  }

  function create(): StoredGuide {
    const key = randomBytes(32).toString('base64');
    const guide = {
      id: randomUUID(),
      key,
      deleted: false,
      revisions: [],
      drafts: new Map(),
      pictures: new Map(),
    };
    guides.set(guide.id, guide);
    return guide;
  }

  service.api('GET /sync/guides', () => ({
    guides: [...guides.values()].filter(({ revisions }) => revisions.length > 0).map(summary),
    ...service.usage(),
  }));

  service.api('POST /sync/guides', ({ json }) => {
    demandFields(json, {
      ...(json?.id && { id: 'string', baseRevision: 'number' }),
      title: 'string',
      steps: 'number',
      size: 'number',
      plainSize: 'number',
      device: 'string',
      app: 'string',
    });
    demandSealedSize(json);
    service.demandRoom(json.size);
    const { baseRevision = 0, title, steps, device, size } = json;
    const guide = json.id ? find(json.id) : create();
    demandBase(guide, baseRevision);
    const revisionId = randomUUID();
    const file = { size, sealed: true };
    const createdAt = new Date().toISOString();
    guide.drafts.set(revisionId, { revision: baseRevision + 1, createdAt, title, steps, device, file });
    return { id: guide.id, revisionId, key: guide.key, upload: storage.uploadLink(file) };
  });

  service.api('POST /sync/guides/:id/blobs', ({ params, json }) => {
    demandFields(json, { revisionId: 'string', blobs: 'list' });
    const { drafts, pictures } = find(params.id);
    const draft = drafts.get(json.revisionId);
    demand(draft, 'revision id');
    const upload: object[] = [];
    draft.pictures = json.blobs.map((blob: { id: string; size: number }) => {
      demandFields(blob, { id: 'string', size: 'number' });
      demand(/^[0-9a-f]{32}$/.test(blob.id), 'picture id');
      const file = pictures.get(blob.id) ?? { size: blob.size, sealed: true };
      pictures.set(blob.id, file);
      if (!file.path) upload.push({ id: blob.id, upload: storage.uploadLink(file) });
      return file;
    });
    return { upload };
  });

  service.api('POST /sync/guides/:id/finish', ({ params, json }) => {
    demandFields(json, { revisionId: 'string' });
    const guide = find(params.id);
    const draft = guide.drafts.get(json.revisionId);
    demand(draft?.file.path && draft.pictures?.every(({ path }) => path), 'files are missing');
    demandBase(guide, draft.revision - 1);
    guide.drafts.delete(json.revisionId);
    guide.revisions = [draft, ...guide.revisions].slice(0, KEPT_REVISIONS);
    return { guide: summary(guide) };
  });

  service.api('GET /sync/guides/:id', ({ params, query }) => {
    const guide = find(params.id);
    const wanted = query.get('revision');
    const revision =
      guide.revisions.find((each) => !wanted || each.revision === Number(wanted)) ??
      refuse(404, 'not_found', 'That version is no longer kept.');
    return {
      key: guide.key,
      guide: summary(guide),
      revision: record(revision),
      download: { ...storage.downloadLink(revision.file), size: revision.file.size },
      blobs: revision.pictures!.map((file) => ({ download: storage.downloadLink(file), size: file.size })),
    };
  });

  service.api('GET /sync/guides/:id/revisions', ({ params }) => ({
    revisions: find(params.id).revisions.map(record),
  }));

  service.api('DELETE /sync/guides/:id', ({ params }) => {
    find(params.id).deleted = true;
  });
}
