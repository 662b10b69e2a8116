import { existsSync, readFileSync } from 'node:fs';
import { globalAgent, request } from 'node:https';
import { createSecureContext, rootCertificates } from 'node:tls';

/** All authorities that the computer trusts. Organisations add their own there; Node knows only the public ones. */
const TRUSTED = process.env.SSL_CERT_FILE ?? '/etc/ssl/certs/ca-certificates.crt';

const added = existsSync(TRUSTED) ? [readFileSync(TRUSTED)] : [];
globalAgent.options.secureContext = createSecureContext({ ca: [...rootCertificates, ...added] });

export { request };
