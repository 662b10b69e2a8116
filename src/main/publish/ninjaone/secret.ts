import { createHash, randomBytes } from 'node:crypto';
import { objectOrNull, parseJson, textOr } from '@shared/json';

export interface NinjaSecret {
  clientId: string;
  clientSecret: string;
  refreshToken?: string;
  /** The instance that it was tested against and may be sent to. */
  host?: string;
}

export function parseNinjaSecret(raw: string | null): NinjaSecret | null {
  const stored = objectOrNull(parseJson(raw));
  const text = (key: keyof NinjaSecret) => textOr(stored?.[key], '');
  if (!text('clientId')) return null;
  return {
    clientId: text('clientId'),
    clientSecret: text('clientSecret'),
    refreshToken: text('refreshToken') || undefined,
    host: text('host') || undefined,
  };
}

export const randomToken = (bytes = 32) => randomBytes(bytes).toString('base64url');

/** SHA-256 of the compact JSON text. Publication records hold such digests, so the form is fixed. */
export const digest = (value: unknown) => createHash('sha256').update(JSON.stringify(value)).digest('hex');
