// Text rules that the PDF layout and the draft builder share.
import { escapeHtml } from '../export/richtext/entities';
import type { BlockType } from '../records';

const NOTE_TYPES: Record<string, BlockType> = {
  note: 'info',
  hint: 'info',
  tip: 'success',
  warning: 'warning',
  caution: 'warning',
  important: 'error',
};
const LABEL = `(${Object.keys(NOTE_TYPES).join('|')})`;

/** The blank may be missing before a capital or a letter without case, where no decimal or file name goes on. */
export const STEP_START = /^\s*(?:[Ss][Tt][Ee][Pp]\s*)?\d{1,3}(?:\s*[.):-]\s|\.(?=[\p{Lu}\p{Lo}]))/u;
export const NUM_HEADING = /^\s*(?<number>\d{1,3}(?:\.\d{1,3})*)[.)]?\s+(?<words>\S.*)$/;
export const NOTE_RE = new RegExp(`^\\s*${LABEL}\\s*[:\\-–—]\\s*(.*)$`, 'is');
export const BARE_LABEL = new RegExp(`^\\s*${LABEL}\\s*(?::\\s*)?$`, 'i');

export const noteType = (label: string) => NOTE_TYPES[label.toLowerCase()]!;

export const cleanText = (text: string) => text.replace(/\s+/g, ' ').trim();

export const paragraph = (text: string) => `<p>${escapeHtml(text)}</p>`;
