/** The letters of scripts that are written from right to left. */
const RIGHT_TO_LEFT =
  /^\P{L}*[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;

/** The direction of a text's first letter, for what has no direction of its own accord. */
export function textDirection(text: string): 'ltr' | 'rtl' {
  return RIGHT_TO_LEFT.test(text) ? 'rtl' : 'ltr';
}

/** Each text is set in the direction of its own first letter, whatever the language of the page. */
export const DIRECTION_CSS = `
:is(h1, h2, h3, h4, p, li, pre, th, td, input, .block, .callout, .block > strong, .callout > strong) {
  unicode-bidi: plaintext;
}
.meta, .block > strong, .callout > strong { text-align: -webkit-match-parent; text-align: match-parent; }`;

/** Lets what stands beside a text, such as numbers, list marks and bars, follow the text's direction. */
export function followText(html: string): string {
  return html.replace(/<(?:section|header|ul|ol|blockquote)(?=[ >])/g, '$& dir="auto"');
}
