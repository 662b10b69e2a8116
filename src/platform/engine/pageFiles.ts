import { readFile } from 'node:fs/promises';
import { admitTwins } from '../bridge/twins';
import { mediaTypeOf, schemeNames } from '../protocol';
import type { Answer } from './privateAnswer';

/** No pop-ups: a window that a script opens would have none of the page's guards. */
const DOCUMENT_POLICY = 'sandbox allow-scripts allow-same-origin allow-forms allow-modals';

/**
 * A worker obeys the policy that comes with its script, not its page's. Codecs need WebAssembly and inner
 * workers from blobs, which inherit this policy.
 */
function workerPolicy(): string {
  const schemes = schemeNames().map((scheme) => `${scheme}:`);
  return [
    "default-src 'self' data: blob:",
    "script-src 'self' 'wasm-unsafe-eval'",
    "worker-src 'self' blob:",
    ["connect-src 'self' data: blob:", ...schemes].join(' '),
  ].join('; ');
}

/** One of a page's own files. Any of them may be asked for as a worker's script. */
export async function answerPageFile(path: string, isDocument: boolean): Promise<Answer> {
  const content = await readFile(path);
  const policy = isDocument ? DOCUMENT_POLICY : admitTwins(workerPolicy(), schemeNames());
  return {
    status: 200,
    headers: [
      ['Content-Type', mediaTypeOf(path)],
      ['Content-Security-Policy', policy],
    ],
    body: isDocument ? Buffer.from(withTwins(content.toString())) : content,
  };
}

function withTwins(html: string): string {
  const policy = /(<meta[^>]+http-equiv="?Content-Security-Policy"?[^>]*content=")([^"]*)/i;
  return html.replace(policy, (_, before, content) => before + admitTwins(content, schemeNames()));
}
