const CREDENTIALS = /(?<=^[a-z][a-z\d+.-]*:\/\/)[^/?#]*@/i;
/** In a window's title a dash and the browser's name follow the last value. */
const NAMED_VALUE = /(?<=[?&#]([^?&#=]*)=)(?:(?! [-–—] )[^&#])+/g;
const USUAL_NAME = /^(?:pass|pw|pin)$|pass(?:w|code|phrase)|pwd|token|secret|api[_-]?key/i;

/** What pages have called their fields for passwords. */
const ownNames: { host: string; name: string }[] = [];

export function noteSecretName(address: string, name: string): void {
  const { host } = new URL(address);
  if (!ownNames.some((known) => known.host === host && known.name === name)) ownNames.push({ host, name });
}

/** Names are encoded in an address as values are. */
const decoded = (name: string) => new URLSearchParams(name).keys().next().value ?? '';

const isSecret = (name: string, before: string) =>
  USUAL_NAME.test(name) ||
  ownNames.some((known) => before.includes(known.host) && known.name === decoded(name));

/** Where the text shows the secret values of an address. */
export const secretsIn = (text: string) =>
  Array.from(text.matchAll(NAMED_VALUE), ({ 0: { length }, 1: name, index }) => ({
    name: name!,
    start: index,
    end: index + length,
  })).filter(({ name, start }) => isSecret(name, text.slice(0, start)));

/**
 * Pages that send a form with their address show in it the password that somebody has just typed. So do the window
 * and the tab of a page without a title.
 */
export const withoutSecrets = (address: string) =>
  secretsIn(address)
    .reduceRight((text, { start, end }) => text.slice(0, start) + text.slice(end), address)
    .replace(CREDENTIALS, '');
