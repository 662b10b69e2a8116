import type { Rect } from '../../geometry';
import { unionRects } from '../../rects';
import { recurring } from './runningLines';

/** Where a page paints a picture, in points from its top-left corner. */
export interface PagePicture extends Rect {
  page: number;
  /** Equal for two paintings of the same picture. Null when it cannot be decoded. */
  digest: string | null;
  /** As many pixels wide as the picture painted before it, with neither text nor a tag between them. */
  follows?: boolean;
}

/** Points by which a picture may stick out of its shadow. */
const SLACK = 1;
/** Points that may be between the strips of one picture. */
const SEAM = 0.5;

const area = ({ width, height }: Rect) => width * height;
/** Screenshots of one size at the top of their pages share their place, but are no logos. */
const logoKey = ({ x, y, width, height, digest }: PagePicture) =>
  [...[x, y, width, height].map((n) => Math.round(n / 4)), digest].join();

const contains = (outer: Rect, inner: Rect) =>
  inner.x >= outer.x - SLACK &&
  inner.y >= outer.y - SLACK &&
  inner.x + inner.width <= outer.x + outer.width + SLACK &&
  inner.y + inner.height <= outer.y + outer.height + SLACK;

const near = (a: number, b: number) => Math.abs(a - b) < SEAM;
const adjoins = (above: Rect, below: Rect) => near(above.y + above.height, below.y);
/** Too low for a whole screenshot, of which two may adjoin as well. */
const isStrip = ({ width, height }: Rect) => width > 2.5 * height;

/** PDF printers cut a picture into strips as wide as it is, and paint these from its top or from its bottom. */
function withoutSeams(pictures: PagePicture[]): PagePicture[] {
  const whole: PagePicture[] = [];
  for (const strip of pictures) {
    const last = whole.at(-1);
    const isBeside = last && strip.follows && (adjoins(last, strip) || adjoins(strip, last));
    const isPart = isBeside && (isStrip(last) || isStrip(strip));
    if (isPart && near(last.x, strip.x) && near(last.width, strip.width)) {
      const digest = last.digest === null || strip.digest === null ? null : last.digest + strip.digest;
      whole[whole.length - 1] = { page: last.page, ...unionRects([last, strip]), digest };
    } else whole.push(strip);
  }
  return whole;
}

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

/** Joins strips, and leaves out icons, logos that recur in one place, and shadows. */
export function screenshotsAmong(pictures: PagePicture[]): PagePicture[] {
  const large = withoutSeams(pictures).filter(({ width, height }) => width >= 60 && height >= 40);
  const logos = new Set(
    recurring(large, (picture) => (picture.digest === null ? [] : [logoKey(picture)]), 3),
  );
  return withoutShadows(large.filter((picture) => !logos.has(picture)));
}
