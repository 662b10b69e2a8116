import type { Holder } from '../programs/keyboardFocus';
import type { DesktopWindow } from '../screen/windows';
import type { Content } from './followedText';
import type { TypedCommand } from './terminals';
import type { TypedLine } from './typedLine';

export type EndKey = 'enter' | 'tab';

/** What a person types into one field, from the first key until they finish it or go elsewhere. */
export interface Entry {
  /** What had the keyboard at the first key. The text may show elsewhere: then it had yet to tell so. */
  first: Holder;
  /** What the keys have written. It is told only where no field tells the text. */
  line: TypedLine;
  keys: number;
  /** The last key may have marked an entry of a list that Enter puts into the field. */
  isChoosing: boolean;
  /** The last key has written a letter. */
  endsInLetter: boolean;
  endKey?: EndKey;
  /** The text, when its field showed all of it as the entry ended. */
  taken?: { holder: Holder; content: Content };
  /** The same of a terminal. */
  command?: TypedCommand;
  window: Promise<DesktopWindow | null>;
  /** Of the page typed into: the end key often opens another one. */
  address: Promise<string | undefined>;
}
