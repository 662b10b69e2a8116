// Names parts of web pages that do not say what they are.
import { isDrawnDropDown } from './drawnDropDown';
import { extentsOf } from './extents';
import { actionOf, attributesOf, childCountOf } from './tree';
import { controlsIn, soleLabelBefore } from './webCaption';
import { isColumnOfEntries, isEntry } from './webEntries';
import { firstBlock, LETTER, type Source, toldName, tooltip, WIDEST_LETTER } from './webReaders';
import { holdsBareText } from './webText';

/** What is higher is a part of the layout, not a control. */
export const HIGHEST_PLAIN = 60;
/** A page can wait for clicks as a whole. */
const HIGHEST_CARD = 500;

/** Pages also build drop-down lists out of parts that do not say what they are. */
export const labelOfPart: Source = async (ref) => {
  if ((await actionOf(ref)) !== 'click') return '';
  const label = await soleLabelBefore(ref);
  return label && (await isDrawnDropDown(ref)) ? label : '';
};

/** What is much wider than its text is a part of the layout too, unless it waits for clicks. */
export const plainText: Source = async (ref) => {
  const [{ width, height }, action] = await Promise.all([extentsOf(ref), actionOf(ref)]);
  if (height > (action === 'click' ? HIGHEST_CARD : HIGHEST_PLAIN)) return '';
  if (action === 'click' && (await isColumnOfEntries(ref))) return '';
  // The browser's own panes tell the names of all that stands in them as one text.
  if (!(await attributesOf(ref)).tag && (await childCountOf(ref)) > 0) return '';
  // What a group of controls is told as does not show.
  const isGroup = async () => action !== 'click' && (await controlsIn(ref)).length > 1;
  const text = (await firstBlock(ref)) || ((await isGroup()) ? '' : await toldName(ref));
  const isWide = action !== 'click' && width > (text.length + 4) * WIDEST_LETTER;
  const isMeant = !isWide || (await holdsBareText(ref)) || (await isEntry(ref));
  if (isMeant && LETTER.test(text)) return (await tooltip(ref)) || (await toldName(ref)) || text;
  return isMeant ? text : '';
};
