import { expect, test } from 'vitest';
import {
  hasWord,
  isAddress,
  isDate,
  isIdentifier,
  isInitials,
  isJoining,
  isMeasure,
  isOfficeArea,
  isTooltipOf,
  nameInTooltip,
  phraseInTooltip,
  shownName,
  withoutAccessKey,
  withoutExplanation,
  withoutGtkFillers,
  withoutIdentifier,
  withoutInitials,
  withoutMarkup,
  withoutOfficeKey,
  withoutPictures,
} from './names';

test.each([
  ['7 7', '7'],
  ['Save as Save as', 'Save as'],
  ['C_alculate Calculate', 'Calculate'],
  ['my_file', 'my_file'],
  ['GtkPopoverMenu', ''],
  ['HistoryView', ''],
  ['Gjs_SidebarRow', ''],
  ['gtkmm__GtkButton', ''],
  ['New Window', 'New Window'],
])('GTK 4’s name “%s” is “%s”', (told, shown) => {
  expect(withoutGtkFillers(told)).toBe(shown);
});

test.each([
  ['Undo [Ctrl+Z]', 'Undo'],
  ['Copy Ctrl C', 'Copy'],
  ['Zoom in Ctrl + =', 'Zoom in'],
  ['Redo Ctrl + ⇧ + Z', 'Redo'],
  ['Numbered list [Alt+P E]', 'Numbered list'],
  ['Comment (Ctrl+K, Ctrl+C)', 'Comment'],
  ['Cut (F20, Shift+Del, Ctrl+X)', 'Cut'],
  ['Use Ctrl+S to save', 'Use Ctrl+S to save'],
  ['Apply a display filter … <Ctrl-/>', 'Apply a display filter …'],
  ['Edit Alt-Text', 'Edit Alt-Text'],
  ['Styles (Ctrl+Alt+2)', 'Styles'],
  ['Edit paths by nodes (N)', 'Edit paths by nodes'],
  ['Move Tool: Move layers, selections, and other objects', 'Move Tool'],
  ['Zoom: 100 %', 'Zoom: 100 %'],
  ['Stop (Space)', 'Stop'],
  ['Click to add a new session', 'Add a new session'],
  ['Play (Space) / Play Once (Shift+Space)', 'Play'],
  ['Preview (Ctrl+K V) [Alt] Preview Below', 'Preview'],
  ['Play\nIf the list is empty, open a file', 'Play'],
  ['Shows all messages\nof this week', ''],
  ['<html><head/><body><p>Size</p></body></html>', 'Size'],
  ['<p><b>Insert Image</b></p>\n\n<p>Insert an image.</p>', 'Insert Image'],
  ['<div>Search Results <span style="color: gray">Alt+2</span></div>', 'Search Results'],
  ['<p>Shows all messages<br>of this week</p>', ''],
  ['<b>New Project</b> (Ctrl+N)', 'New Project'],
  ['Opens the last file.', ''],
  ['Search...', 'Search...'],
  ['Search (for more ways click the gear icon to the left)', 'Search'],
])('the tooltip “%s” names a control “%s”', (tooltip, name) => {
  expect(nameInTooltip(tooltip)).toBe(name);
});

test('the name of a browser’s tab is the title of its page', () => {
  expect(shownName('News - Today - Memory usage - 79.6 MB')).toBe('News - Today');
});

test('what a name has in brackets belongs to it, unlike its keys', () => {
  const names = ['Phone (Home)', 'Save (Ctrl+S)', 'Reload (F5)', 'Edit⌘ E'];
  expect(names.map(shownName)).toEqual(['Phone (Home)', 'Save', 'Reload', 'Edit']);
});

test.each([
  ['Archive\nMoves the chosen messages out of sight', 'Archive'],
  ['Insert rows\nabove', 'Insert rows\nabove'],
  ['Learn how to\nhelp the project', 'Learn how to\nhelp the project'],
])('of the lines “%s” the name is “%s”', (told, name) => {
  expect(withoutExplanation(told)).toBe(name);
});

test.each([
  ['Search all the logs of the current category', 'Search all the logs of the current category'],
  ['Open the Site Manager. Right-click for a list of sites.', 'Open the Site Manager'],
  [
    'Create a new layer and add it to the image\nShift  Use the last values',
    'Create a new layer and add it to the image',
  ],
  ['Opens the last file, or a new one if none is left', ''],
  ['Choose the columns that are shown in the list of all messages', ''],
])('the longer tooltip “%s” names a control “%s”', (tooltip, name) => {
  expect(nameInTooltip(tooltip)).toBe('');
  expect(phraseInTooltip(tooltip)).toBe(name);
});

test.each([
  ['<b><i>One match</i></b> in &quot;a&amp;b&quot;', 'One match in "a&b"'],
  ['2:&nbsp;<span style="color:#fff;">two</span><br/>three', '2: two three'],
  ['map<int, text> &amp;', 'map<int, text> &amp;'],
])('Qt’s text “%s” shows as “%s”', (told, shown) => {
  expect(withoutMarkup(told)).toBe(shown);
});

test.each([
  ['&Save', 'Save'],
  ['Save &As...', 'Save As...'],
  ['F&ind', 'Find'],
  ['Cut & paste', 'Cut & paste'],
  ['R&D', 'R&D'],
])('Qt’s control “%s” shows “%s”', (told, shown) => {
  expect(withoutAccessKey(told)).toBe(shown);
});

test('LibreOffice’s signs for access keys are no part of names', () => {
  const told = ['~Queries', 'For~ms', '_Width', 'notes.txt~', '~/Documents', '_notes'];
  expect(told.map(withoutOfficeKey)).toEqual([
    'Queries',
    'Forms',
    'Width',
    'notes.txt~',
    '~/Documents',
    '_notes',
  ]);
});

test('LibreOffice’s own names for areas are none for people', () => {
  const told = ['This is where you can draw.', 'Table1-1', 'Fields'];
  expect(told.map(isOfficeArea)).toEqual([true, true, false]);
});

test('words that join two fields are no captions', () => {
  expect(['x', 'X', 'of', 'bis', 'Y', 'Height', 'to:'].filter((text) => isJoining(text))).toEqual([
    'x',
    'X',
    'of',
    'bis',
  ]);
  expect(['days', 'Height', 'to date:'].filter((text) => isJoining(text, 'Remove after'))).toEqual(['days']);
  expect(['x', 'height', 'top'].filter((text) => isJoining(text, 'left'))).toEqual(['x']);
});

test('values are told from captions', () => {
  const texts = [
    '800 px',
    '2.5 GB',
    '1920 x 1080',
    '0dB',
    'Total: 24 €',
    'Step 2 of 3',
    'Results for “green tea”',
    'Size',
    '1. URL',
    'Address 2:',
    'Question 1: Your name',
    '3D view',
    '2-factor code',
    '3 latest:',
  ];
  expect(texts.filter(isMeasure)).toEqual(texts.slice(0, 7));
});

test('words are told from numbers with a letter', () => {
  const texts = ['Sales', '12 new', 'A4', '+ é', '$1.2M', '€ 4.2k', '98%'];
  expect(texts.filter(hasWord)).toEqual(texts.slice(0, 4));
});

test('dates are told from other texts with numbers', () => {
  const texts = [
    '12 May',
    'Tue, May 12, 2026',
    '12.05.26',
    'May 12th, 2026',
    '2026-05-12',
    'Filters 2',
    'Sales 2024',
    'Version 1.2.30',
    '3D',
  ];
  expect(texts.filter(isDate)).toEqual(texts.slice(0, 5));
});

test('the tooltip of a button is told from those of others', () => {
  const names = ['Insert Rows Above', 'Insert Rows Below', 'Rows', 'Columns Above', ''];
  expect(names.filter((name) => isTooltipOf('Rows Above', name))).toEqual(['Insert Rows Above', 'Rows']);
  expect(isTooltipOf('Delete selected rows', 'Delete Rows')).toBe(true);
  expect(isTooltipOf('Save', 'Save As')).toBe(false);
});

test('initials are told from short texts', () => {
  const names = {
    AL: 'Ada Lovelace',
    G: 'grace@example.org',
    GR: 'Grace',
    OK: 'Save',
    TV: 'TVs',
    B: '',
    To: 'Town of birth',
    PDF: 'Plan.pdf',
    4: '404',
    2: '2 days',
  };
  const initials = Object.entries(names).filter(([text, name]) => isInitials(text, name));
  expect(initials.map(([text]) => text)).toEqual(['4', 'AL', 'G', 'GR', 'PDF']);
});

test('names for the program alone are told from captions', () => {
  const names = [
    'page-label-entry',
    'user_name2',
    'toolbutton5',
    'name',
    'E-mail',
    'Sign-in name',
    '2026-12-27',
  ];
  expect(names.filter(isIdentifier)).toEqual(['page-label-entry', 'user_name2', 'toolbutton5']);
});

test('identifiers after names are left out', () => {
  const names = ['Editor, editor1', 'Rich Text Editor, edit-body', 'Paris, 2026', 'Paris, Rome'];
  expect(names.map(withoutIdentifier)).toEqual(['Editor', 'Rich Text Editor', 'Paris, 2026', 'Paris, Rome']);
});

test.each([
  ['📥 Inbox', 'Inbox'],
  ['Advanced ▶', 'Advanced'],
  ['« Back', 'Back'],
  ['Editor ✓', 'Editor'],
  ['☰ Name ↕', 'Name'],
  ['🗑 Delete', 'Delete'],
  ['👍 12', '👍 12'],
  ['Rate « Paris »', 'Rate « Paris »'],
  ['Dovra™', 'Dovra™'],
  ['⚙️ 👍🏽', '⚙️ 👍🏽'],
  ['# 7', '# 7'],
  ['⭐️'.repeat(40), '⭐️'.repeat(40)],
])('the text “%s” names a control “%s”', (text, name) => {
  expect(withoutPictures(text)).toBe(name);
});

test.each([
  ['AL Ada Lovelace', 'Ada Lovelace'],
  ['A Ada Lovelace', 'Ada Lovelace'],
  ['ALAda Lovelace', 'Ada Lovelace'],
  ['USAir', 'USAir'],
  ['DT Design Team (4)', 'Design Team (4)'],
  ['PDF Export', 'PDF Export'],
  ['A', 'A'],
  ['A new day', 'A new day'],
  ['IT Support', 'IT Support'],
])('the text “%s” names somebody “%s”', (text, name) => {
  expect(withoutInitials(text)).toBe(name);
});

test.each([
  ['about:blank', true],
  ['http://localhost/notes.html', true],
  ['Note: urgent', false],
  ['Notes', false],
])('“%s” is an address: %s', (name, expected) => {
  expect(isAddress(name)).toBe(expected);
});
