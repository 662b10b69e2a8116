import type { PageContents } from './pageContents';

const open = new Set<PageContents>();

export const addContents = (contents: PageContents) => void open.add(contents);
export const removeContents = (contents: PageContents) => void open.delete(contents);

/** The page that a frame belongs to, when the engine has told it already. */
export function contentsOfFrame(frameId: string): PageContents | undefined {
  for (const contents of open) if (contents.hasFrame(frameId)) return contents;
  return undefined;
}

/** The folders whose files pages may load. */
export const pageFolders = () => [...open].flatMap((contents) => contents.folders);
