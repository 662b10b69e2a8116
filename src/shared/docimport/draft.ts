// The guide that an import proposes.
import type { RecordedClick } from '../recording';
import type { BlockType } from '../records';

export type DraftClick = Omit<RecordedClick, 't' | 'button'>;

export interface DraftNote {
  type: BlockType;
  title: string;
  text: string;
}

export interface DraftStep {
  title: string;
  html: string;
  /** An index into the document's pictures. */
  image: number | null;
  depth: 0 | 1;
  section: boolean;
  notes: DraftNote[];
  click?: DraftClick;
}

export interface ImportDraft {
  title: string;
  introHtml: string;
  steps: DraftStep[];
}

export function draftStep(fields: Partial<DraftStep>): DraftStep {
  return { title: '', html: '', image: null, depth: 0, section: false, notes: [], ...fields };
}

export const countSteps = ({ steps }: ImportDraft) => steps.filter(({ section }) => !section).length;

/** "1", "2", "2.1" and so on; a section has no number. */
export function stepNumbers(steps: DraftStep[]): string[] {
  let [top, sub] = [0, 0];
  return steps.map(({ section, depth }) => {
    if (section) return '';
    if (depth) return `${top}.${++sub}`;
    sub = 0;
    return String(++top);
  });
}
