import { objectOrNull, parseJson, textOr } from '@shared/json';
import type { DestinationOption } from '@shared/publish';
import { messageFor } from '../../errors';
import { PublishError } from '../http';
import { api, isId, type NinjaContext, type Organization } from './context';
import { digest } from './secret';

const FRESH_MS = 15 * 60_000;
const PAGE_SIZE = 200;
const MAX_PAGES = 1000;
const MAX_MATCHES = 50;
const GLOBAL: DestinationOption = { id: 'global', title: 'Global knowledge base', detail: 'Everyone' };

/** Names the account and credential that a stored directory belongs to. */
function scopeOf({ account: { host, auth, secret } }: NinjaContext): string {
  return digest([host, auth, secret.clientId, secret.clientSecret, secret.refreshToken ?? '']);
}

function isOrganization(value: unknown): value is Organization {
  const row = objectOrNull(value);
  return isId(row?.id) && textOr(row.name, '').trim() !== '';
}

function cachedRows(ctx: NinjaContext): Organization[] | null {
  const { scope, at, rows } = objectOrNull(parseJson(ctx.organizationCache.get())) ?? {};
  const age = typeof at === 'number' ? Date.now() - at : -1;
  const fresh = scope === scopeOf(ctx) && age >= 0 && age < FRESH_MS;
  return fresh && Array.isArray(rows) && rows.every(isOrganization) ? rows : null;
}

async function readAll(ctx: NinjaContext): Promise<Organization[]> {
  const found = new Map<number, Organization>();
  let cursor = 0;
  for (let page = 0; page < MAX_PAGES; page += 1) {
    const after = cursor ? `&after=${cursor}` : '';
    const entries = await api(ctx, 'GET', `/v2/organizations?pageSize=${PAGE_SIZE}${after}`);
    if (!Array.isArray(entries))
      throw new PublishError('NinjaOne returned an invalid organization directory.');
    if (!entries.every(isOrganization))
      throw new PublishError('NinjaOne returned an invalid organization entry.');
    for (const { id, name } of entries) found.set(id, { id, name: name.trim() });
    if (entries.length < PAGE_SIZE) return [...found.values()];
    const next = entries.at(-1)!.id;
    if (next <= cursor)
      throw new PublishError(
        'NinjaOne organization pagination stopped advancing. No partial list was cached.',
      );
    cursor = next;
  }
  throw new PublishError('Organization directory is too large to finish safely. No partial list was cached.');
}

async function loadDirectory(ctx: NinjaContext): Promise<Organization[]> {
  const { compare } = new Intl.Collator();
  const rows = (await readAll(ctx)).sort((a, b) => compare(a.name, b.name) || a.id - b.id);
  // The scope is taken now: the load may have rotated the refresh token.
  ctx.organizationCache.set(JSON.stringify({ scope: scopeOf(ctx), at: Date.now(), rows }));
  return rows;
}

async function organizations(ctx: NinjaContext, refresh: boolean): Promise<Organization[]> {
  const cached = !refresh && cachedRows(ctx);
  if (cached) return cached;
  const loads = ctx.organizationLoads;
  const scope = scopeOf(ctx);
  const load = loads.get(scope) ?? loadDirectory(ctx).finally(() => loads.delete(scope));
  loads.set(scope, load);
  return load;
}

/**
 * Makes sure that the id still names the customer whom the person chose, and returns that name. 0 is the global
 * knowledge base, which has none.
 */
export async function validateOrganization(
  ctx: NinjaContext,
  id: number,
  expectedName = '',
): Promise<string | undefined> {
  if (id === 0) return undefined;
  const { organizationId, organizationName } = ctx.settings;
  const expected =
    expectedName.trim() ||
    (organizationId === id && organizationName.trim()) ||
    cachedRows(ctx)?.find((row) => row.id === id)?.name;
  if (!expected)
    throw new PublishError(
      'Select the NinjaOne organization again so its ID and name can be verified before publishing.',
    );
  const actual = await api(ctx, 'GET', `/v2/organization/${id}`).catch((error) => {
    throw new PublishError(
      `Cannot verify organization ID ${id}. Nothing was published. Refresh and reselect the organization. ${messageFor(error)}`,
    );
  });
  if (isOrganization(actual) && actual.id === id && actual.name.trim() === expected) return expected;
  ctx.organizationCache.set(null);
  throw new PublishError(
    `Organization ID ${id} was removed, renamed or no longer matches your selection. Nothing was published. Refresh and reselect it.`,
  );
}

export async function destinations(
  ctx: NinjaContext,
  typed: string,
  refresh = false,
): Promise<DestinationOption[]> {
  const query = typed.trim().toLowerCase();
  const byId = /^[1-9]\d*$/.test(query);
  if (query.length < 2 && !byId) {
    if (refresh) await organizations(ctx, true);
    return query ? [] : [GLOBAL];
  }
  const matches = (await organizations(ctx, refresh))
    .filter(({ id, name }) => (byId ? String(id) === query : name.toLowerCase().includes(query)))
    .map(({ id, name }) => ({ id: `org:${id}`, title: name, detail: `ID ${id}` }));
  return [...(GLOBAL.title.toLowerCase().includes(query) ? [GLOBAL] : []), ...matches].slice(0, MAX_MATCHES);
}
