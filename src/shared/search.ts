/** Matched words in a snippet stand between these two characters. */
export const HIT_START = '\u0001';
export const HIT_END = '\u0002';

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
  imagePath: string | null;
  snippet: string;
  /** The words were found in the screenshot's text, not in what the person wrote. */
  inScreenshot: boolean;
}

export interface SearchResults {
  query: string;
  guides: GuideHit[];
  steps: StepHit[];
}
