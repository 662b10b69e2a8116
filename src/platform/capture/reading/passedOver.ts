import type { RecognizedLine } from '../types';
import { apartFrom } from './bitmapText';

/** What is found where an icon stands is seldom longer. */
const WORD = /[\p{L}\p{N}]{3}/u;

/** The text that only the second reading found. The first can take a whole column of a table for a picture. */
export function passedOver(first: RecognizedLine[], second: RecognizedLine[]): RecognizedLine[] {
  return apartFrom(second, first).filter(({ text }) => WORD.test(text));
}
