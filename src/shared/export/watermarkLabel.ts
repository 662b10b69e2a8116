/** What the built-in font of PDF readers can write of a watermark. */
export function watermarkLabel(text: string): string {
  return text.replace(/[^ -~\xa0-\xff]/g, '').trim();
}

/** Whether a PDF says what the watermark does. Of one in another script only a number or a hyphen may be left. */
export function isLegible(watermark: string): boolean {
  const label = watermarkLabel(watermark);
  return /\p{L}/u.test(watermark) ? /\p{L}/u.test(label) : label !== '';
}
