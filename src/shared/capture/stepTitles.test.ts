import { describe, expect, it } from 'vitest';
import { defaultCapturePreferences } from './preferences';
import { clean, editTitle, stepTitle, typedTitle } from './stepTitles';

const templates = defaultCapturePreferences.autoTitles;

describe('titles of clicks', () => {
  it.each([
    ['  Save\n  as ', 'left', 'Click "Save as"'],
    ['Save', 'right', 'Right-click "Save"'],
    ['', 'left', 'Click here'],
    [undefined, 'right', 'Right-click here'],
    ['Save', 'hotkey', 'Click "Save"'],
    [null, 'hotkey', ''],
    ['$& $1', 'left', 'Click "$& $1"'],
  ] as const)('%j with %s', (name, button, title) => expect(stepTitle(templates, name, button)).toBe(title));

  it('renames only the word Click at the start', () => {
    const right = (parsed: string) => stepTitle({ parsed, unparsed: '' }, 'OK', 'right');
    expect(right('Click [[element-name]], [[element-name]]')).toBe('Right-click OK, OK');
    expect(right('Clicking [[element-name]]')).toBe('Clicking OK');
    expect(right('click [[element-name]]')).toBe('click OK');
  });
});

describe('titles of typed text', () => {
  it.each([
    ['report', 'Name', 'enter', 'Type "report" in "Name" and press Enter'],
    ['report', '', 'tab', 'Type "report"'],
    [null, 'Password', undefined, 'Enter your password in "Password"'],
    [null, undefined, 'enter', 'Enter your password in "the password field" and press Enter'],
    ['x'.repeat(100), '', undefined, `Type "${'x'.repeat(80)}"`],
  ])('%j in %j', (text, field, endKey, title) =>
    expect(typedTitle(templates, text, field, endKey)).toBe(title),
  );

  it('names only the field when the text is not kept', () => {
    expect(editTitle('Name', null)).toBe('Edit "Name"');
    expect(editTitle('', 'enter')).toBe('Edit the text field and press Enter');
  });
});

it('cuts texts without breaking a character', () => {
  expect(clean('a'.repeat(130))).toHaveLength(120);
  expect(clean('ab😀', 3)).toBe('ab');
});
