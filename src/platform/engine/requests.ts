// Request interception through the DevTools protocol's Fetch domain.
import { realpath } from 'node:fs/promises';
import { sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { PARTS_PATH } from '../bridge/messages';
import { readParcel } from '../bridge/parcels';
import { fromTwin } from '../bridge/twins';
import { handlerOf } from '../protocol';
import { contentsOfFrame, pageFolders } from '../window/contentsList';
import type { Session } from './connection';
import { answerPageFile } from './pageFiles';
import { fromServed } from './pageOrigin';
import { type Answer, answerPrivate } from './privateAnswer';

interface PausedRequest {
  requestId: string;
  request: { url: string; method: string; headers: Record<string, string> };
  frameId: string;
  resourceType: string;
  redirectedRequestId?: string;
}

/**
 * Every request of every page and worker passes here. Pages get their own files, private addresses and the
 * bytes that the core has for them; everything else is refused. The blank page is what new windows show.
 */
export function interceptRequests(browser: Session, blankPage: string): void {
  browser.on('Fetch.requestPaused', async (paused: PausedRequest) => {
    const { requestId } = paused;
    let answer: Answer | 'continue' | 'refuse';
    try {
      answer = paused.request.url === blankPage ? 'continue' : await decide(paused);
    } catch (error) {
      console.error(`[platform] ${paused.request.url} could not be answered`, error);
      answer = 'refuse';
    }
    if (answer === 'continue') browser.tell('Fetch.continueRequest', { requestId });
    else if (answer === 'refuse') browser.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    else
      browser.tell('Fetch.fulfillRequest', {
        requestId,
        responseCode: answer.status,
        responseHeaders: [...(answer.headers ?? [])].map(([name, value]) => ({ name, value })),
        body: answer.body,
      });
  });
}

async function decide(paused: PausedRequest): Promise<Answer | 'continue' | 'refuse'> {
  const { request, frameId, resourceType } = paused;
  // A service worker would answer requests in place of this gate, in later runs too.
  if (request.headers['Service-Worker']) return 'refuse';
  const address = fromServed(request.url);
  const url = new URL(fromTwin(address));
  const contents = contentsOfFrame(frameId);
  if (url.pathname.startsWith(PARTS_PATH)) {
    const body = readParcel(url.pathname.slice(PARTS_PATH.length));
    return body ? { status: 200, body } : 'refuse';
  }
  if (resourceType === 'Document' && contents?.isMainFrame(frameId)) {
    if (!contents.mayLoad(address, !!paused.redirectedRequestId)) return 'refuse';
    await contents.prepared;
  }
  const handler = handlerOf(url.protocol.slice(0, -1));
  if (handler) return answerPrivate(handler, url, request);
  if (url.protocol === 'file:') {
    const path = await realPath(url);
    const folders = contents ? contents.folders : pageFolders();
    if (!path || !folders.some((folder) => path.startsWith(folder + sep))) return 'refuse';
    // Only pages without scripts ask for files as such, and the engine reads those faster itself.
    return address === request.url ? 'continue' : answerPageFile(path, resourceType === 'Document');
  }
  return contents?.isOwnServer(url) ? 'continue' : 'refuse';
}

/** Where the address leads when every link is followed; null when there is no such file. */
const realPath = async (url: URL) => {
  try {
    return await realpath(fileURLToPath(url));
  } catch {
    return null;
  }
};
