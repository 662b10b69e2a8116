/** Numbers of the accessibility bus, and the names that steps keep for kinds of controls. */

export const ROLE = {
  invalid: 0,
  dateEditor: 12,
  filler: 20,
  label: 29,
  list: 31,
  menu: 33,
  menuBar: 34,
  pageTab: 37,
  pageTabList: 38,
  panel: 39,
  passwordText: 40,
  pushButton: 43,
  rootPane: 46,
  spinButton: 52,
  table: 55,
  tableCell: 56,
  terminal: 60,
  text: 61,
  toggle: 62,
  window: 69,
  application: 75,
  embedded: 78,
  paragraph: 73,
  heading: 83,
  page: 84,
  spreadsheet: 92,
  documentWeb: 95,
  static: 116,
} as const;

const CONTROL_TYPES: Record<string, readonly number[]> = {
  Button: [43, 62, 129],
  Calendar: [5, 12],
  CheckBox: [7, 130],
  ComboBox: [11],
  Document: [82, 92, 93, 94, 95, 96],
  Edit: [40, 60, 61, 76, 77, 79],
  Group: [39, 85, 87, 99, 110, 122, 123],
  Header: [71],
  HeaderItem: [10, 47, 57, 58],
  Hyperlink: [88],
  Image: [13, 26, 27],
  List: [31, 98],
  ListItem: [32],
  Menu: [33, 41],
  MenuBar: [34],
  MenuItem: [8, 35, 45, 59],
  ProgressBar: [42, 103],
  RadioButton: [44],
  ScrollBar: [48],
  Separator: [50],
  Slider: [15, 51],
  Spinner: [52],
  StatusBar: [54],
  Tab: [38],
  TabItem: [37],
  Table: [55, 66],
  DataItem: [56, 90],
  Text: [29, 73, 81, 83, 116],
  ToolBar: [63],
  ToolTip: [64],
  Tree: [65],
  TreeItem: [91],
  Window: [2, 16, 19, 23, 69],
};

const TYPE_OF_ROLE = new Map(
  Object.entries(CONTROL_TYPES).flatMap(([type, roles]) => roles.map((role) => [role, type] as const)),
);

export function controlTypeOf(role: number): string {
  return TYPE_OF_ROLE.get(role) ?? 'Pane';
}

export function rolesOf(controlType: string): readonly number[] {
  return CONTROL_TYPES[controlType] ?? [];
}

/** What they show is a value, and a caption stands elsewhere. */
export const FIELD_TYPES: readonly string[] = ['Calendar', 'ComboBox', 'Edit', 'Slider', 'Spinner'];
export const FIELD_ROLES: readonly number[] = FIELD_TYPES.flatMap(rolesOf);

/** Their texts are their own, not what somebody has written into them. */
export const SHOWING_TEXT: readonly string[] = [
  'Button',
  'DataItem',
  'HeaderItem',
  'Hyperlink',
  'ListItem',
  'MenuItem',
  'TabItem',
  'TreeItem',
];

/** Clicking the text beside one ticks it too. */
export const BOX_TYPES: readonly string[] = ['CheckBox', 'RadioButton'];
export const MENU_ROLES: readonly number[] = ['Menu', 'MenuItem', 'ListItem'].flatMap(rolesOf);

/** What a click in them is meant for is something that they hold. */
export const CONTAINER_TYPES: readonly string[] = [
  'Document',
  'Group',
  'List',
  'Menu',
  'MenuBar',
  'Pane',
  'StatusBar',
  'Tab',
  'Table',
  'ToolBar',
  'Tree',
  'Window',
];

/** Controls that do something when clicked, unlike the texts and pictures drawn on them. */
export const INTERACTIVE_ROLES: readonly number[] = [
  ...FIELD_TYPES,
  ...SHOWING_TEXT,
  ...BOX_TYPES,
  'Menu',
  'ScrollBar',
].flatMap(rolesOf);
export const isInteractive = (role: number) => INTERACTIVE_ROLES.includes(role);

/** What large tables, trees and lists consist of. */
export const CELL_TYPES: readonly string[] = ['DataItem', 'ListItem', 'TreeItem'];
export const CELL_ROLES: readonly number[] = CELL_TYPES.flatMap(rolesOf);

/** Whether the name of such a control is a text on the screen. A field's name is its caption, which stands elsewhere. */
export const showsItsName = (role: number) =>
  controlTypeOf(role) === 'Text' || (isInteractive(role) && controlTypeOf(role) !== 'Edit');

export const RELATION = { labelFor: 1, labelledBy: 2 } as const;

export const STATE = {
  defunct: 6,
  editable: 7,
  expanded: 10,
  focusable: 11,
  focused: 12,
  multiLine: 17,
  selected: 23,
  showing: 25,
  visible: 30,
} as const;

export type States = readonly [low: number, high: number];

export function hasState([low, high]: States, state: number): boolean {
  return ((state < 32 ? low >>> state : high >>> (state - 32)) & 1) === 1;
}

/** Web pages make text fields out of any part of theirs. */
export function isTextField(states: States): boolean {
  return hasState(states, STATE.editable) && hasState(states, STATE.focusable);
}

/** Numbers as the bits of as many 32-bit words as the bus expects. */
export function bits(numbers: readonly number[], words: number): number[] {
  const set = new Array<number>(words).fill(0);
  for (const number of numbers) set[number >> 5]! |= 1 << (number & 31);
  return set;
}
