/**
 * The engine loads plain pictures from schemes of our own, but refuses them to `fetch`, frames and readable
 * canvases. So inside pages every private address has a twin that looks like a web address of a host that cannot
 * exist, and the core answers it as if the private one had been asked for.
 */

const webSchemes = ['http', 'https', 'ws', 'wss', 'file', 'blob', 'data', 'about', 'chrome', 'devtools'];

export function toTwin(address: string): string {
  const [, scheme, host, rest] = /^([a-z][a-z0-9-]*):\/\/([^/?#]+)(.*)$/s.exec(address) ?? [];
  return !scheme || webSchemes.includes(scheme) ? address : `https://${host}.${scheme}.invalid${rest}`;
}

export function fromTwin(address: string): string {
  return address.replace(/^https:\/\/([^/?#]+)\.([a-z0-9-]+)\.invalid(?=[/?#]|$)/, '$2://$1');
}

/** Adds the twins of the private schemes to a page's content policy, so that it admits what it says. */
export function admitTwins(policy: string, schemes: string[]): string {
  return schemes.reduce(
    (result, scheme) =>
      result.replace(new RegExp(`(?<=\\s)${scheme}:(?=[\\s;"']|$)`, 'g'), `$& https://*.${scheme}.invalid`),
    policy,
  );
}
