import type { IXmlableObject, PageNumberEstimator } from 'docx';
import { estimatePageNumbersWith } from 'docx/layout';

const estimate = estimatePageNumbersWith({ guess: true });
const LONG_WORD = /\S{24,}/gu;
const ZERO_WIDTH_SPACE = '\u200b';

const breakable = (text: unknown) =>
  typeof text === 'string'
    ? text.replace(LONG_WORD, (word) => word.replace(/.{8}/gu, `$&${ZERO_WIDTH_SPACE}`)) + ZERO_WIDTH_SPACE
    : text;

/**
 * The layout measures a word that is longer than its line again for every letter, which takes minutes for text
 * without blanks, such as Thai or long links. It is therefore given a copy with places to break.
 */
export const estimatePageNumbers: PageNumberEstimator = (body, context) => {
  const copy: IXmlableObject = JSON.parse(JSON.stringify(body), (name, content) =>
    name === 'w:t' && Array.isArray(content) ? content.map(breakable) : content,
  );
  return estimate(copy, context);
};
