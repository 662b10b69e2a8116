import type { VideoOptions } from '../options';

const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim();

/** What the voice reads for a step. */
export function narrationFor(title: string, text: string, mode: VideoOptions['narration']): string {
  const [head, body] = [oneLine(title), oneLine(text)];
  if (mode === 'title' || !body) return head;
  if (!head) return body;
  return `${head}${/[.!?]$/.test(head) ? '' : '.'} ${body}`;
}
