// Names the fields and drop-down lists of web pages.
import { covers } from '../rects';
import type { Ref } from './bus';
import { extentsOf } from './extents';
import { suitsAnyField, tidy, wordsOf } from './names';
import { FIELD_ROLES, hasState, isTextField, RELATION, ROLE, STATE } from './roles';
import {
  attributesOf,
  childCountOf,
  childOf,
  childrenOf,
  nameOf,
  ofRoles,
  parentOf,
  relatedTo,
  siblingOf,
  statesOf,
} from './tree';
import { webCaption } from './webCaption';
import { isLabel } from './webCaptionOwner';
import { controlsIn, firstOfRoles } from './webControls';
import { hint, hintOver, isNamedByHint } from './webHint';
import { elementAround } from './webNeighbours';
import {
  caption,
  captionBefore,
  cellBefore,
  columnHeader,
  firstBlock,
  MOST_PARTS,
  ownPart,
  type Source,
  toldName,
  tooltip,
} from './webReaders';
import { cellAround } from './webTable';
import { isUnseen, shownBlocks } from './webText';

/** A name that was given to the field itself, as far as the browser tells where names are from. */
const statedName: Source = async (ref) => {
  if ((await attributesOf(ref))['name-from'] !== 'attribute' || suitsAnyField(await nameOf(ref))) return '';
  const [name, shown] = await Promise.all([nameBesideValue(ref), captionBefore(ref)]);
  // Some tell more words than they show.
  const words = wordsOf(name);
  return shown && wordsOf(shown).every((word) => words.includes(word)) ? shown : name;
};

/**
 * Drop-down lists that pages build themselves are often told with what is chosen in them. A hint or a tooltip counts only
 * where there is no caption.
 */
const nameBesideValue: Source = async (ref) => {
  if (await isNamedByHint(ref)) return '';
  const [name, blocks, labels, box, states] = await Promise.all([
    toldName(ref),
    shownBlocks(ref),
    relatedTo(ref, RELATION.labelledBy),
    extentsOf(ref),
    statesOf(ref),
  ]);
  const places = await Promise.all(labels.map(extentsOf));
  const isTyped = isTextField(states);
  const isValue =
    blocks.map(ownPart).includes(name) || (!isTyped && places.some((place) => covers(box, place)));
  return isValue ? '' : name;
};

/** Says what a drop-down list is for, unlike a value: "All customers", "Sort by name". */
const OFFER = /^(?:add|bulk|choose|filter|select)\b.*\s\p{L}|^(?:group|order|sort) by$|\p{L}(?:…|\.{3})$/iu;

/** A drop-down list that nothing else names can show there what it is for: "Add field…". */
const firstChoice: Source = async (ref) => {
  if ((await attributesOf(ref)).tag !== 'select' || (await childCountOf(ref)) !== 1) return '';
  // Hidden ones hold no more than what is chosen.
  if (isUnseen(await extentsOf(await parentOf(ref)))) return '';
  const [list] = await childrenOf(ref);
  const first = await childOf(list!, 0);
  const choice = hasState(await statesOf(first), STATE.selected) ? await toldName(first) : '';
  return OFFER.test(choice) ? choice : '';
};

/** Some pages let the caption float in the field. */
const labelWithin: Source = async (ref) => {
  const [shown] = await firstOfRoles(ref, [ROLE.label]);
  // Firefox does not count one as showing that moves out of the way.
  const children = !shown && (await childCountOf(ref)) <= MOST_PARTS ? await childrenOf(ref) : [];
  const label = shown ?? (await ofRoles(children, [ROLE.label]))[0];
  return label ? firstBlock(label) : '';
};

/** Many pages do not tie a label to its field, which is then told with the hint in it or a name that suits any field. */
const labelBefore: Source = (ref) => webCaption(ref, 'label');

/** Some forms have a row of labels above each row of fields. */
const cellAbove: Source = async (ref) => {
  const cell = await cellAround(ref);
  const row = cell && (await siblingOf(await parentOf(cell), -1));
  const above = row ? await childrenOf(row) : [];
  const [own, ...places] = await Promise.all([cell ?? ref, ...above].map(extentsOf));
  const label = above[places.findIndex(({ x }) => x === own!.x)];
  return label && (await isLabel(label)) && (await controlsIn(label)).length === 0 ? firstBlock(label) : '';
};

/** The title of a frame around the field, where that is the only one of these in it. */
const titleOfFrame =
  (partsIn: (frame: Ref) => Promise<readonly Ref[]>): Source =>
  async (field) => {
    const frame = await elementAround(field, 'fieldset');
    return frame && (await partsIn(frame)).length === 1 ? tidy(await nameOf(frame)) : '';
  };

const titleOfOnlyField = titleOfFrame((frame) => firstOfRoles(frame, FIELD_ROLES, 2));

/** A frame around nothing but the field is there for its title. */
const titleOfOwnFrame = titleOfFrame(controlsIn);

/** In the order in which they count. */
export const FIELD_SOURCES: readonly Source[] = [
  caption,
  labelBefore,
  statedName,
  cellBefore,
  columnHeader,
  cellAbove,
  titleOfOwnFrame,
  nameBesideValue,
  labelWithin,
  hint,
  captionBefore,
  titleOfOnlyField,
  tooltip,
  toldName,
  hintOver,
  firstChoice,
];
