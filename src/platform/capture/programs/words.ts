// What people read in the names, captions and tooltips that programs tell.

/** Some programs read out a control's keys with its name: "Save Ctrl+S" or "Save (Ctrl+S)". */
const SHORTCUT = /(?<=\S)\s+(?:[([]?(?:(?:Ctrl|Alt|Shift|Super|Meta)\+)+\S+|\(F\d\d?\))$/;
/** Icon fonts draw their pictures with characters of the private use area. */
const INVISIBLE = /[\s\p{Co}\u200B\u00AD\uFFFC]+/gu;
/** Bullets, arrows and signs that pages draw beside a text, unless they are a pair of quotation marks. */
const BEFORE = /^(?:[\s*•◦▪▸▾►▼▶←→]|[+–−](?=\s*\p{L})|[«‹](?!.*[»›]))+/su;
/** "Name:" and "Name *" are captions of one and the same field. */
const BEHIND = /(?:[\s*:▸▾►▼▶←→]|(?<![«‹].*)[»›])+$/su;
const LONGEST_TOOLTIP = 50;

export const isSymbol = (text: string) => !/[\p{L}\p{N}]/u.test(text);

export function tidy(text: string): string {
  const shown = text.replace(INVISIBLE, ' ').trim().replace(SHORTCUT, '');
  return isSymbol(shown) ? shown : shown.replace(BEFORE, '').replace(BEHIND, '');
}

/** A short tooltip names its control; a long one explains it. */
export function nameInTooltip(tooltip: string): string {
  const name = tidy(tooltip.split('\n')[0]!);
  return name.length > LONGEST_TOOLTIP || /<|[^.]\.$/.test(name) ? '' : name;
}
