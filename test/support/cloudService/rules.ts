import { Reply } from '../standInServer';

/** Ends the request with an error answer in the service's form. */
export function refuse(status: number, error: string, message: string): never {
  throw new Reply(status, { error, message });
}

export function demand(condition: unknown, what: string): asserts condition {
  if (!condition) refuse(400, 'invalid', `Refused: ${what}.`);
}

/** The body must have these members, of these types, and no others. A trailing `?` makes one optional. */
export function demandFields(
  body: Record<string, unknown> | undefined,
  fields: Record<string, string>,
): void {
  demand(body, 'no JSON body');
  for (const name of new Set([...Object.keys(body), ...Object.keys(fields)])) {
    const value = body[name];
    const type = Array.isArray(value) ? 'list' : typeof value;
    const wanted = fields[name] ?? '';
    demand(value === undefined ? wanted.endsWith('?') : wanted.replace('?', '') === type, `member ${name}`);
  }
}

export function demandSealedSize({ size, plainSize }: { size: number; plainSize: number }): void {
  demand(size === 16 + plainSize + 16 * Math.max(1, Math.ceil(plainSize / 2 ** 20)), 'size');
}
