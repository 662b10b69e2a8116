import type { StepPicture } from './stepPicture';

/** Matched words in a snippet stand between these two characters. */
export const HIT_START = '\u0001';
export const HIT_END = '\u0002';

/** As the full-text index compares texts: without regard to case and accents. */
export const foldText = (text: string): string =>
  text
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .normalize('NFC')
    .toLowerCase();

export interface GuideHit {
  guideId: string;
  title: string;
  folderId: string | null;
  snippet: string;
}

export interface StepHit {
  stepId: string;
  guideId: string;
  guideTitle: string;
  title: string;
  picture: StepPicture | null;
  snippet: string;
  /** The words were found in the screenshot's text, not in what the person wrote. */
  inScreenshot: boolean;
}

export interface SearchResults {
  query: string;
  guides: GuideHit[];
  steps: StepHit[];
}

interface SnippetPart {
  text: string;
  hit: boolean;
}

export function highlightParts(snippet: string): SnippetPart[] {
  return snippet
    .split(HIT_START)
    .flatMap((piece) => {
      const end = piece.indexOf(HIT_END);
      if (end === -1) return [{ text: piece, hit: false }];
      return [
        { text: piece.slice(0, end), hit: true },
        { text: piece.slice(end + 1), hit: false },
      ];
    })
    .filter((part) => part.text);
}
