/** Changes to the text of a print page between one printing and the next. */

/** Writes the pages into the slots of the contents; 0, for a page that was not found, leaves its slot empty. */
export function fillTocPages(html: string, pages: readonly number[]): string {
  return html.replace(
    /(<span class="toc-page" data-n="(\d+)">)[^<]*/g,
    (_, slot: string, index: string) => slot + (pages[Number(index)] || ''),
  );
}

/** Puts an empty picture of the same size in every picture's place, so that the page breaks stay. */
export function withoutPictures(html: string): string {
  return html.replace(
    /<img src="[^"]*" width="(\d+)" height="(\d+)"/g,
    (_, width: string, height: string) => {
      const size = `width="${width}" height="${height}"`;
      const empty = encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" ${size}/>`);
      return `<img src="data:image/svg+xml,${empty}" ${size}`;
    },
  );
}
