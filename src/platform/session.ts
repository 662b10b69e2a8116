import type { Caller, PermissionRequest, Session, WebContents } from './types';

/** What the engine calls the permissions that pages can have. */
const permissions: Record<string, string[]> = {
  media: ['microphone'],
  'display-capture': ['display-capture'],
  'clipboard-read': ['clipboard-read'],
  'clipboard-sanitized-write': ['clipboard-write'],
  geolocation: ['geolocation'],
  notifications: ['notifications'],
};

type Ask = (request: PermissionRequest) => boolean;

let mayRequest: Ask = () => false;
let mayCheck: Ask = () => false;
let sourceFor: (caller: Caller) => { sourceId: string } | null = () => null;

export const session: Session = {
  setPermissionRequestHandler: (handler) => {
    mayRequest = handler;
  },
  setPermissionCheckHandler: (handler) => {
    mayCheck = handler;
  },
  setDisplayMediaHandler: (handler) => {
    sourceFor = handler;
  },
};

export const captureSourceFor = (caller: Caller) => sourceFor(caller);

/** The engine asks nobody, so it is told beforehand what each document may do. */
export function permissionsOf(contents: WebContents, url: string): { name: string; granted: boolean }[] {
  return Object.entries(permissions).flatMap(([permission, names]) => {
    const request = { permission, requestingUrl: url, contents };
    const granted = mayRequest(request) && mayCheck(request);
    return names.map((name) => ({ name, granted }));
  });
}
