import type { ExportDocument } from './document';

const RIGHT_TO_LEFT =
  /[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}]/gu;

/** The way a guide is read. Most letters decide: a Hebrew title may well begin with a program's name. */
export function direction({ title, steps }: ExportDocument): 'ltr' | 'rtl' {
  const titles = [title, ...steps.map((step) => step.title)].join(' ');
  const count = (letters: RegExp) => titles.match(letters)?.length ?? 0;
  return count(RIGHT_TO_LEFT) * 2 > count(/\p{L}/gu) ? 'rtl' : 'ltr';
}

/**
 * Texts in another language than the guide's keep the order of their own words, on the side where all
 * texts stand.
 */
export const directionCss = `
body { text-align: left; }
[dir='rtl'] body { text-align: right; }
:is(h1, h2, h3, h4, p, li, th, td, .block > strong) { unicode-bidi: plaintext; }
pre { direction: ltr; text-align: left; }`;
