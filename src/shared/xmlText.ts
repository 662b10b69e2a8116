// With the `u` flag the surrogate range matches lone halves only.
const FORBIDDEN = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ud800-\udfff\ufffe\uffff]/gu;

/** Removes the characters that XML 1.0 forbids even as entities. It does not escape markup. */
export const xmlText = (text: string) => text.replace(FORBIDDEN, '');
