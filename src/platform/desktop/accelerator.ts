/** A combination as the X server knows it. */
export interface KeyCombination {
  keycode: number;
  modifiers: number;
}

const SHIFT = 1;
const CONTROL = 4;
const ALT = 8;
const SUPER = 64;

const MODIFIERS: Record<string, number> = {
  commandorcontrol: CONTROL,
  cmdorctrl: CONTROL,
  control: CONTROL,
  ctrl: CONTROL,
  alt: ALT,
  shift: SHIFT,
  super: SUPER,
  meta: SUPER,
};

/** Keys that lie side by side have codes that follow each other. A name stands for a place on the keyboard. */
const ROWS: [firstKeycode: number, names: string][] = [
  [10, '1 2 3 4 5 6 7 8 9 0'],
  [22, 'backspace tab q w e r t y u i o p'],
  [36, 'enter'],
  [38, 'a s d f g h j k l'],
  [52, 'z x c v b n m'],
  [65, 'space'],
  [67, 'f1 f2 f3 f4 f5 f6 f7 f8 f9 f10'],
  [79, 'num7 num8 num9'],
  [83, 'num4 num5 num6'],
  [87, 'num1 num2 num3 num0'],
  [95, 'f11 f12'],
  [107, 'printscreen'],
  [110, 'home up pageup left right end down pagedown insert delete'],
  [191, 'f13 f14 f15 f16 f17 f18 f19 f20 f21 f22 f23 f24'],
];

const KEYCODES = new Map(
  ROWS.flatMap(([first, names]) => names.split(' ').map((name, place) => [name, first + place] as const)),
);

/** Reads a text such as "CommandOrControl+Alt+R"; null when it names no usable combination. */
export function parseAccelerator(text: string): KeyCombination | null {
  const names = text.toLowerCase().split('+');
  const keycode = KEYCODES.get(names.pop() ?? '');
  const modifiers = names.map((name) => MODIFIERS[name]);
  if (!keycode || modifiers.includes(undefined)) return null;
  return { keycode, modifiers: modifiers.reduce<number>((all, one) => all | one!, 0) };
}
