import type { Rect } from '../../geometry';
import { recurring } from './runningLines';

/** Where a page paints a picture, in points from its top-left corner. */
export interface PagePicture extends Rect {
  page: number;
  /** Equal for two paintings of the same picture. Null when it cannot be decoded. */
  digest: string | null;
}

/** Points by which a picture may stick out of its shadow. */
const SLACK = 1;

const area = ({ width, height }: Rect) => width * height;
/** Screenshots of one size at the top of their pages share their place, but are no logos. */
const logoKey = ({ x, y, width, height, digest }: PagePicture) =>
  [...[x, y, width, height].map((n) => Math.round(n / 4)), digest].join();

const contains = (outer: Rect, inner: Rect) =>
  inner.x >= outer.x - SLACK &&
  inner.y >= outer.y - SLACK &&
  inner.x + inner.width <= outer.x + outer.width + SLACK &&
  inner.y + inner.height <= outer.y + outer.height + SLACK;

/** Word paints a screenshot's shadow as a slightly larger picture behind it. */
function withoutShadows(pictures: PagePicture[]): PagePicture[] {
  return pictures.filter(
    (outer, outerIndex) =>
      !pictures.some(
        (inner, innerIndex) =>
          inner.page === outer.page &&
          // Of two in the same place, one stays.
          (area(inner) - area(outer) || outerIndex - innerIndex) < 0 &&
          area(inner) > area(outer) / 2 &&
          contains(outer, inner),
      ),
  );
}

/** Leaves out icons, logos that recur in one place, and shadows. */
export function screenshotsAmong(pictures: PagePicture[]): PagePicture[] {
  const large = pictures.filter(({ width, height }) => width >= 60 && height >= 40);
  const logos = new Set(
    recurring(large, (picture) => (picture.digest === null ? [] : [logoKey(picture)]), 3),
  );
  return withoutShadows(large.filter((picture) => !logos.has(picture)));
}
