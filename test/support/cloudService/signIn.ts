import { createHash, randomUUID } from 'node:crypto';
import { Reply } from '../standInServer';
import type { CloudStandIn } from '.';
import { demand, demandFields } from './rules';

/** The sign-in page, whose two links lead back to the application, and the code exchange. */
export function serveSignIn(service: CloudStandIn): void {
  const challenges = new Map<string, string | null>();

  service.route('GET /connect', ({ query }) => {
    demand([...query.keys()].join() === 'port,state,challenge,name', 'sign-in parameters');
    const code = randomUUID();
    challenges.set(code, query.get('challenge'));
    const back = `http://127.0.0.1:${Number(query.get('port'))}/callback?state=${encodeURIComponent(query.get('state')!)}`;
    const page = `<title>Connect</title><a href="${back}&code=${code}">Connect</a> <a href="${back}&error=denied">Cancel</a>`;
    return new Reply(200, page, { 'content-type': 'text/html' });
  });

  service.route('POST /api/v1/connect/exchange', ({ json, headers }) => {
    demand(!headers.authorization && !headers['x-dovra-device'], 'account headers in the exchange');
    demandFields(json, { code: 'string', verifier: 'string' });
    const challenge = challenges.get(json.code);
    challenges.delete(json.code);
    demand(challenge === createHash('sha256').update(json.verifier).digest('base64url'), 'code or verifier');
    return { token: service.token };
  });
}

/** Does in the browser what the person would. */
export async function visitSignInPage(
  address: string,
  choice: 'Connect' | 'Cancel' = 'Connect',
): Promise<void> {
  const page = await (await fetch(address)).text();
  const [, link] = new RegExp(`href="([^"]+)">${choice}<`).exec(page)!;
  await (await fetch(link!)).text();
}
