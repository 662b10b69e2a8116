import type { PageContents } from './pageContents';

const open = new Set<PageContents>();
const followers = new Set<(contents: PageContents) => void>();

export function addContents(contents: PageContents): void {
  open.add(contents);
  for (const follow of followers) follow(contents);
}

export const removeContents = (contents: PageContents) => void open.delete(contents);

export const allContents = (): PageContents[] => [...open];

/** Tells of every page that is made from now on. */
export const onContents = (follow: (contents: PageContents) => void) => void followers.add(follow);

/** The page that a frame belongs to, when the engine has told it already. */
export function contentsOfFrame(frameId: string): PageContents | undefined {
  for (const contents of open) if (contents.hasFrame(frameId)) return contents;
  return undefined;
}

/** The folders whose files pages may load. */
export const pageFolders = () => [...open].flatMap((contents) => contents.folders);
