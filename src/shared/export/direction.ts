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
