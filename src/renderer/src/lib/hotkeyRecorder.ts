const MODIFIERS = [
  ['ctrlKey', 'CommandOrControl', 'Control'],
  ['altKey', 'Alt', 'Alt'],
  ['shiftKey', 'Shift', 'Shift'],
  ['metaKey', 'Super', 'Meta'],
] as const;

const SAME_NAME =
  /^(?:F\d{1,2}|Space|Enter|Tab|Backspace|Delete|Insert|Home|End|PageUp|PageDown|PrintScreen)$/;
const WITHOUT_PREFIX = /^(?:Key(?=[A-Z]$)|Digit|Arrow)(.+)$/;

/** By the key's place on the keyboard: what it types changes with the layout and with Shift. */
function keyName(code: string): string | undefined {
  if (SAME_NAME.test(code)) return code;
  return WITHOUT_PREFIX.exec(code)?.[1] ?? /^Numpad\d$/.exec(code)?.[0].replace('Numpad', 'num');
}

type KeyPress = Pick<KeyboardEvent, 'code' | 'key' | (typeof MODIFIERS)[number][0]>;

/** The pressed combination as it is stored; null until a key other than a modifier joins at least one. */
export function acceleratorFromEvent(event: KeyPress): string | null {
  // Some keyboards have a modifier in the place of another key.
  if (MODIFIERS.some(([, , key]) => event.key === key)) return null;
  const held = MODIFIERS.filter(([flag]) => event[flag]).map(([, name]) => name);
  const key = keyName(event.code);
  return held.length && key ? [...held, key].join('+') : null;
}

/** A stored combination as the person reads it: "Ctrl+Alt+R". */
export function formatAccelerator(accelerator: string): string {
  return accelerator
    .split('+')
    .map((part) => part.replace(/^(?:CommandOrControl|CmdOrCtrl|Control|Ctrl)$/i, 'Ctrl'))
    .join('+');
}
