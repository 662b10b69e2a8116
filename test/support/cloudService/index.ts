import { randomBytes } from 'node:crypto';
import { type Handler, StandInServer } from '../standInServer';
import { type StoredBackup, serveBackups } from './backups';
import { type StoredGuide, serveGuides } from './guides';
import { type StoredReview, serveReviews } from './reviews';
import { demand, refuse } from './rules';
import { serveSignIn } from './signIn';
import { type StoredSite, serveSites } from './sites';
import { Storage } from './storage';

/**
 * The one stand-in for Dovra Cloud, with one account. Its `origin` is the value for
 * `VANTORELLE_ACCOUNT_URL`. Each group of endpoints is a `serve…` function in a file of its own.
 */
export class CloudStandIn extends StandInServer {
  /** Set another to revoke it. */
  token = `dvr_${randomBytes(24).toString('base64url')}`;
  limitBytes: number | null = 5 * 2 ** 30;
  readonly storage = new Storage(this);
  readonly backups = new Map<string, StoredBackup>();
  readonly guides = new Map<string, StoredGuide>();
  readonly sites = new Map<string, StoredSite>();
  readonly reviews = new Map<string, StoredReview>();

  constructor() {
    super();
    serveSignIn(this);
    serveBackups(this);
    serveGuides(this);
    serveSites(this);
    serveReviews(this);
  }

  /** A route below `/api/v1` that needs the token and the device headers, such as `GET /backups/:id`. */
  api(pattern: string, handler: Handler): void {
    this.route(pattern.replace(' ', ' /api/v1'), (request) => {
      const { headers, body } = request;
      if (headers.authorization !== `Bearer ${this.token}`) refuse(401, 'token', 'Unknown token.');
      demand(headers['x-dovra-device']?.length === 36 && headers['x-dovra-device-name'], 'device headers');
      demand(headers.accept === 'application/json', 'accept');
      demand(headers['content-type'] === (body.length ? 'application/json' : undefined), 'content type');
      return handler(request);
    });
  }

  usage() {
    const files = [...this.backups.values()].map(({ file }) => file);
    for (const { deleted, revisions, pictures } of this.guides.values())
      if (!deleted) files.push(...revisions.map(({ file }) => file), ...pictures.values());
    return { usedBytes: files.reduce((sum, { size }) => sum + size, 0), limitBytes: this.limitBytes };
  }

  demandRoom(bytes: number): void {
    if (this.usage().usedBytes + bytes > (this.limitBytes ?? Infinity))
      refuse(413, 'quota', 'Your cloud storage is full.');
  }

  override async close(): Promise<void> {
    await super.close();
    this.storage.remove();
  }
}
