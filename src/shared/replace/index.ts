export interface ReplaceQuery {
  find: string;
  matchCase: boolean;
  wholeWord: boolean;
}

export type ReplaceScope = { kind: 'all' } | { kind: 'guides'; ids: string[] };

export type ReplaceField =
  | 'guide-title'
  | 'guide-intro'
  | 'step-title'
  | 'step-description'
  | 'callout-title'
  | 'callout-text'
  | 'alt-text'
  | 'choice'
  | 'drawn-text';

/** The matches in one text of one guide. */
export interface ReplaceMatch {
  key: string;
  guideId: string;
  /** Null for the guide's own texts. */
  stepId: string | null;
  field: ReplaceField;
  label: string;
  count: number;
  /** Previews; the match and its replacement stand between the search's hit markers. */
  before: string;
  after: string;
}

export interface ReplaceGuideMatches {
  guideId: string;
  title: string;
  reusable: boolean;
  matches: ReplaceMatch[];
}

export interface ReplaceResults {
  guides: ReplaceGuideMatches[];
  total: number;
  /** Matches inside linked copies of reusable steps: neither listed nor replaced. */
  inCopies: number;
}

export interface ReplaceOutcome {
  guides: number;
  replacements: number;
  /** The version saved of each guide just before it changed. */
  versions: { guideId: string; versionId: string }[];
}
