import { type PdfSettings, pdfTemplateMargins } from '@shared/export/pdfSettings';

const PX_PER_INCH = 96;

/** The script that makes pictures smaller where this keeps what belongs together on one page. */
export function fitScript(settings: PdfSettings): string {
  const { pageSize, margins = pdfTemplateMargins(settings) } = settings;
  const width = (pageSize.width - margins.left - margins.right) * PX_PER_INCH;
  const height = (pageSize.height - margins.top - margins.bottom) * PX_PER_INCH;
  // One pixel less, as the engine rounds.
  return `(${fitPictures})(${width}, ${height - 1})`;
}

/** Runs in the page that is about to be printed, so it can use nothing from outside. Lengths are in pixels. */
function fitPictures(pageWidth: number, pageHeight: number): void {
  /**
   * The height that keeps a screenshot readable on paper: 10 cm, or less on low pages. Lower ones may lose a quarter
   * of theirs, and so may all where even an empty page has no room for what belongs together.
   */
  const readable = Math.min(378, 0.4 * pageHeight);
  const FEW_LINES = 4.5;
  const nearlyEmpty = pageHeight / 3;
  const box = (element: Element) => element.getBoundingClientRect();
  const breaks = (part: Element) => part.matches('.newpage, .newpage > :first-child');
  document.body.style.width = `${pageWidth}px`;

  // Left to itself, the engine parts the last line from a text of three.
  const shortTexts = [...document.querySelectorAll<HTMLElement>('main :is(p, li, pre)')].filter(
    (text) => text.offsetHeight < FEW_LINES * Number.parseFloat(getComputedStyle(text).lineHeight),
  );
  for (const text of shortTexts) text.style.breakInside = 'avoid';

  const parts = [...document.querySelectorAll('main > :not(#sec-steps), #sec-steps > *')];
  const pictures = [...document.querySelectorAll<HTMLElement>('.shot img')];
  const measure = () => new Map([...parts, ...pictures].map((element) => [element, box(element)]));
  type Boxes = ReturnType<typeof measure>;
  const heightOf = (boxes: Boxes, first: Element, last = first) =>
    boxes.get(last)!.bottom - boxes.get(first)!.top;
  const wanted = measure();
  const measureAt = (height: number) => {
    for (const picture of pictures)
      picture.style.maxHeight = `${Math.min(0.75 * heightOf(wanted, picture), height)}px`;
    return measure();
  };
  const least = measureAt(readable);
  const lower = measureAt(0.75 * readable);
  const leastHeightOf = (first: Element, last: Element) =>
    Math.min(heightOf(least, first, last), Math.max(heightOf(lower, first, last), pageHeight));

  /** The end of what the engine keeps on one page with the top of a part: all of it, or the picture below its title. */
  const wholeTo = (part: Element) =>
    getComputedStyle(part).breakInside === 'avoid' ? part : part.querySelector('.shot:first-child img');
  const staysWhole = (part: Element) => {
    const end = wholeTo(part);
    return end !== null && heightOf(least, part, end) <= pageHeight;
  };
  const isHeading = (part: Element) => part.matches(':is(#sec-steps > .sec, .heading):not(:has(+ .newpage))');
  const groups: { first: Element; last: Element; picture: HTMLElement | null }[] = [];
  let first = parts[0]!;
  for (const [at, last] of parts.entries()) {
    const next = parts[at + 1];
    if (next && isHeading(last)) {
      // Headings stay with the step after them. Only a text may stay behind, where no page has room for both.
      const fits = leastHeightOf(first, next) <= pageHeight;
      if (fits || !last.matches('.heading:has(.step-body)') || !staysWhole(next)) continue;
      last.classList.remove('heading');
    }
    groups.push({ first, last, picture: last.querySelector<HTMLElement>('.shot img') });
    first = next!;
  }

  const bottomOf = ({ last }: (typeof groups)[number]) => wanted.get(last)!.bottom;
  /** The height of what follows the group before a page break or the end, without another picture. */
  const leftOver = (at: number) => {
    const next = groups.findIndex(({ first, picture }, index) => index > at && (picture || breaks(first)));
    if (next >= 0 && !breaks(groups[next]!.first)) return 0;
    return bottomOf(groups.at(next < 0 ? -1 : next - 1)!) - bottomOf(groups[at]!);
  };

  let end = 0;
  for (const [at, { first, last, picture }] of groups.entries()) {
    const height = heightOf(wanted, first, last);
    let start = end === 0 || breaks(first) ? 0 : end + wanted.get(first)!.top - bottomOf(groups[at - 1]!);
    const fits = (length: number) => start + length <= pageHeight;
    // A text that would leave half of its page empty is not left alone there.
    const fewAbove = groups[at - 1]?.picture ? nearlyEmpty : pageHeight / 2;
    const givesWay = (to: Element) => start < fewAbove && fits(leastHeightOf(first, to));
    const whole = wholeTo(last);
    if (whole && !fits(heightOf(wanted, first, whole)) && !givesWay(whole)) start = 0;
    const rest = leftOver(at);
    const alone = Math.min(rest, start + height + rest - pageHeight);
    const makesRoom = rest > 0 && alone < nearlyEmpty && fits(leastHeightOf(first, last) + rest);
    // What follows the picture goes on on the next page where this one has no room for all.
    const lastShared = [last, picture ?? last].find(givesWay);
    const shared = makesRoom ? height + rest : lastShared ? heightOf(wanted, first, lastShared) : 0;
    const over = picture ? Math.max(0, start + shared - pageHeight) : 0;
    if (picture) picture.style.maxHeight = over ? `${heightOf(wanted, picture) - over}px` : '';
    end = (start + height - over) % pageHeight;
  }
  document.body.style.width = '';
}
