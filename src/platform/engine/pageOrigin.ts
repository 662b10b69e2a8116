/**
 * Pages with scripts are served from a web origin of their own, with the file's path as the address's path. A
 * `file:` page could start a worker from any file, out of the interceptor's sight, and would share its
 * permissions with every other file. Outside the engine they keep their `file:` addresses.
 */
const PAGE_ORIGIN = 'https://pages.invalid';

export function toServed(address: string): string {
  return address.startsWith('file:///') ? PAGE_ORIGIN + address.slice('file://'.length) : address;
}

export function fromServed(address: string): string {
  return address.startsWith(`${PAGE_ORIGIN}/`) ? `file://${address.slice(PAGE_ORIGIN.length)}` : address;
}
