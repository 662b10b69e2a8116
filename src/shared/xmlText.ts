// With the `u` flag the surrogate range matches lone halves only.
const FORBIDDEN = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ud800-\udfff\ufffe\uffff]/gu;

/** Removes the characters that XML 1.0 forbids even as entities. It does not escape markup. */
export const xmlText = (text: string) => text.replace(FORBIDDEN, '');

/** A copy of JSON data with `xmlText` applied to every text in it. */
export function xmlData<Data extends object>(data: Data): Data {
  return JSON.parse(JSON.stringify(data), (_, value) => (typeof value === 'string' ? xmlText(value) : value));
}
