import type { PhysicalPoint, PhysicalRect } from '../../../types';
import type { Ref } from '../bus';
import { type Placement, placementOf } from '../placement';
import { hasState, STATE, type States } from '../roles';
import { SPACE } from '../tree';

/** A run of characters; `end` is exclusive. */
export interface Run {
  start: number;
  end: number;
}

/** In what programs differ by the toolkit they are built with. Common code asks here, never which one it is. */
export interface Toolkit {
  /** What the coordinates of controls count from. */
  space: number;
  /** How far from its told place a control really stands. */
  shiftOf(ref: Ref): Promise<PhysicalPoint>;
  /** By how much to multiply the told place of a control; a point that is asked about stays as it is. */
  scaleOf(ref: Ref): Promise<number>;
  /** How the program's coordinates lie on the screen, from what it tells of a window and where that stands. */
  placementOf(told: PhysicalRect, window: PhysicalRect): Placement;
  /** Whether a part with these states is on the screen. */
  isShown(ref: Ref, states: States): boolean | Promise<boolean>;
  /** Whether windows show web pages: they have an address, and all their parts a text of their own. */
  hasPages: boolean;
  /**
   * Whether the program finds what is at a point: at once, only after a guess or two, not before its page has answered, or
   * not at all.
   */
  hitTest: 'sure' | 'settles' | 'guesses' | 'none';
  /** How much larger a control is than the place that the program tells. */
  padding: number;
  /** The menus and panels that lie over the rest of a window without a window of their own. */
  layersIn(window: Ref): Promise<Ref[]>;
  /** Whether menus and panels with a window of their own are told where they stand, not only how large they are. */
  placesPopups: boolean;
  /**
   * Whether an action that stands in several menus is told only as an entry of the first one opened. It has the keyboard
   * while the pointer is on the action in any of them.
   */
  sharesEntries: boolean;
  /** What a control's name says to people; empty where it is no name, such as the value of a field. */
  wordIn(name: string, control: Ref, controlType: string): string | Promise<string>;
  /** Whether texts are parts of their own, not only told by what they stand in. */
  hasTextParts: boolean;
  /** Whether it is safe to ask a control of this role for its relations. */
  tellsRelations(role: number): boolean;
  /** Whether somebody can type into a control with these states. */
  takesText(ref: Ref, role: number, states: States): boolean | Promise<boolean>;
  /** The field around a part that has the keyboard, as around the month of a date; the part itself where it is one. */
  wholeField(ref: Ref, role: number): Promise<Ref>;
  /** Whether this is a cell that can be typed into at once, a sheet with such cells, or the editor that opens over one. */
  cellsIn(ref: Ref, role: number): Promise<'cell' | 'sheet' | 'editor' | null>;
  /** Whether it tells the true text of a field that shows dots, and not that it does. */
  mayMask: boolean;
  /** Whether it puts each change in a text of several lines earlier than it is, by its length. */
  tellsEarly: boolean;
  /** Whether it says of such parts that they have the keyboard when they are only marked in a list. */
  marks(role: number): boolean;
  /** Whether toolbars and sidebars take so many questions that the document has to be read before them. */
  hasSlowToolbars: boolean;
  /** Where a control shows a part of its text, from the place that is told of it; null where that is wrong. */
  placeOfText(ref: Ref, part: Run, told: PhysicalRect, control: PhysicalRect): Promise<PhysicalRect | null>;
}

export const UNMOVED: PhysicalPoint = { x: 0, y: 0 };

export const base: Toolkit = {
  space: SPACE.screen,
  shiftOf: async () => UNMOVED,
  scaleOf: async () => 1,
  placementOf: (told, window) => placementOf(told, window),
  isShown: (_, states) => hasState(states, STATE.showing) && !hasState(states, STATE.defunct),
  hasPages: false,
  hitTest: 'sure',
  padding: 0,
  layersIn: async () => [],
  placesPopups: true,
  sharesEntries: false,
  // Desktop toolkits name a drop-down list after its chosen entry.
  wordIn: (name, _, controlType) => (controlType === 'ComboBox' ? '' : name),
  hasTextParts: true,
  tellsRelations: () => true,
  takesText: (_, __, states) => hasState(states, STATE.editable),
  wholeField: async (ref) => ref,
  cellsIn: async () => null,
  mayMask: false,
  tellsEarly: false,
  marks: () => false,
  hasSlowToolbars: false,
  placeOfText: async (_ref, _part, told) => told,
};
