import { expect, test } from 'vitest';
import { friendlyMessage, PlainError } from './errors';

const failure = (fields: object, message = '') => Object.assign(new Error(message), fields);

test.each([
  [
    failure({ code: 'ENOENT', path: '/data/a.png' }),
    'A file or folder Dovra needed isn’t there (/data/a.png). It may have been moved or deleted.',
  ],
  [
    failure({ code: 'ENOENT', path: '/data/a.png', dest: '/usb/a.png' }),
    expect.stringContaining('(/data/a.png)'),
  ],
  [
    failure({ code: 'EACCES', path: '/data/a.png', dest: '/usb/a.png' }),
    expect.stringContaining('(/usb/a.png)'),
  ],
  [failure({ code: 'EINVAL', path: 'a?' }), 'That name or location isn’t valid for Windows (a?).'],
  [failure({ code: 'EINVAL' }, 'invalid argument'), null],
  [
    failure({ code: 'SQLITE_CORRUPT' }, 'database disk image is malformed'),
    'The library file is damaged. Restart Dovra: it can restore your newest backup.',
  ],
  // The first row that matches wins, by code or by message.
  [failure({ code: 'EPERM' }, 'database is locked'), expect.stringContaining('Dovra couldn’t write there.')],
  [failure({ code: 7, path: {} }, 'Guide not found: x'), null],
  ['database is locked', null],
  [new PlainError('The provider answered “malformed request”.'), null],
])('%s is worded for the person', (error, sentence) => {
  expect(friendlyMessage(error)).toEqual(sentence);
});
