import { difference } from '../../rects';
import { busMap } from '../busMaps';
import { cachedFor } from '../cachedFor';
import { isInPage } from '../inPage';
import { toScreen } from '../placement';
import { ROLE } from '../roles';
import { applicationOf, childrenOf, matchesIn, parentOf, toldExtents } from '../tree';
import type { Toolkit } from './base';
import { web } from './web';

/** Its first page may load at any time, and the desktop's scale change. */
const SCALE_KEPT_MS = 250;
/** Both places are in whole units. */
const ROUNDED = 4;

export const chromium: Toolkit = {
  ...web,
  hitTest: 'guesses',
  /** On dense screens, it tells pages in pixels, but its windows, toolbars and menus in larger units. */
  async scaleOf(ref) {
    const scale = await scaleOfProgram(applicationOf(ref));
    return scale === 1 || (await isInPage(ref)) ? 1 : scale;
  },
};

const scales = busMap<number>();

/** A page fills the pane that holds it, so their told widths differ by the scale. */
const scaleOfProgram = cachedFor(SCALE_KEPT_MS, async (application) => {
  const [program] = application;
  for (const frame of await childrenOf(application)) {
    const [page] = await matchesIn(frame, { roles: [ROLE.documentWeb], limit: 1 }).catch(() => []);
    if (!page) continue;
    const [shown, pane] = await Promise.all([page, await parentOf(page)].map((part) => toldExtents(part)));
    const scale = shown!.width / pane!.width;
    // A page that still loads has no size.
    const fills = scale >= 1 && difference(toScreen({ scale, x: 0, y: 0 }, pane!), shown!) <= ROUNDED;
    if (fills) scales.set(program, scale);
  }
  return scales.get(program) ?? 1;
});
