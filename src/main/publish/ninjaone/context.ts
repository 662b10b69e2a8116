import type { NinjaDocumentSelection, NinjaSettings } from '@shared/publish/ninjaone';
import { call, hasStatus, PublishError, type Transport, unlessAborted } from '../http';
import type { NinjaAccount } from './tokens';

export interface Organization {
  id: number;
  name: string;
}

export interface NinjaSelectionEntry {
  info: NinjaDocumentSelection;
  guideId: string;
  scope: string;
  expires: number;
  fingerprint: string;
  /** 0 for the top level. */
  folderId: number;
  busy: boolean;
}

/** What one operation works with. */
export interface NinjaContext extends Transport {
  settings: NinjaSettings;
  account: NinjaAccount;
  organizationCache: { get(): string | null; set(text: string | null): void };
  /** Directory loads under way, by scope. */
  organizationLoads: Map<string, Promise<Organization[]>>;
  /** By token, oldest first. */
  documentSelections: Map<string, NinjaSelectionEntry>;
  saveImages(images: 'kept' | 'dropped'): void;
}

export const isId = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) > 0;

/** An authorised request, repeated once with a new token after a 401. */
export async function api<Answer>(
  ctx: NinjaContext,
  method: string,
  path: string,
  body?: object,
): Promise<Answer> {
  const { account } = ctx;
  const json = body !== undefined && !(body instanceof FormData);
  const send = (token: string) =>
    call<Answer>(ctx, 'ninjaone', account.host + path, {
      method,
      headers: {
        authorization: `Bearer ${token}`,
        accept: 'application/json',
        ...(json && { 'content-type': 'application/json' }),
      },
      body: json ? JSON.stringify(body) : (body as FormData | undefined),
      commits: method !== 'GET' && path.startsWith('/v2/knowledgebase/'),
    });
  // Without its status, or callers would take a refused sign-in for a duplicate name or a missing document.
  const accessToken = (refused?: string) =>
    unlessAborted(account.accessToken(refused), ctx.signal).catch((error) => {
      throw error instanceof PublishError ? new PublishError(error.message) : error;
    });
  const token = await accessToken();
  try {
    return await send(token);
  } catch (error) {
    if (!hasStatus(error, 401)) throw error;
    return send(await accessToken(token));
  }
}

/** The organization's id of a knowledge base, 0 for the global one. Without a choice the settings decide. */
export function location(value: string | undefined, settings: NinjaSettings): number {
  const where = value?.trim() ?? '';
  if (where === 'global') return 0;
  if (/^org:\d+$/.test(where)) {
    const id = Number(where.slice('org:'.length));
    if (!isId(id)) throw new PublishError('Invalid organization ID.');
    return id;
  }
  if (settings.kb === 'global') return 0;
  if (settings.organizationId) return settings.organizationId;
  throw new PublishError('Choose the NinjaOne organization to publish to (Settings → Integrations).');
}
