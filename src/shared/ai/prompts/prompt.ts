import type { AiPreferences } from '../types';

export interface AiPrompt {
  system: string;
  text: string;
}

export type WritingStyle = Pick<AiPreferences, 'tone' | 'language'>;

const TONES: Record<AiPreferences['tone'], string> = {
  neutral: 'clear and neutral',
  friendly: 'warm, friendly and encouraging (still concise)',
  formal: 'formal and precise',
};

function language(lang: string): string {
  return lang.trim()
    ? `Write in ${lang.trim()}.`
    : 'Write in the same language as the existing guide text (English if there is none).';
}

export const styleLine = (style: WritingStyle) => `Tone: ${TONES[style.tone]}. ${language(style.language)}`;

/** Joins the lines whose condition holds. */
export const lines = (...all: (string | false | null)[]) => all.filter(Boolean).join('\n');
