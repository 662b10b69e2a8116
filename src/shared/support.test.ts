import { expect, it } from 'vitest';
import { scrubReportError, supportSubmissionEnabled } from './support';

it.each([
  ['Authorization: Bearer abc.def-1', 'Authorization: [redacted] [redacted]'],
  ['sent basic dXNlcjpwYXNz, refused', 'sent Bearer [redacted] refused'],
  ['{"apiKey":"sk-1","a":2} api_key=x&b=1', '{"apiKey":"[redacted]","a":2} api_key=[redacted]&b=1'],
  ['no C:\\Users\\Ada\\x.png or /home/ada/x.png here', 'no [local path] or [local path] here'],
  [
    'Dovra couldn’t write there (/home/ada/My files/x.png). Try again.',
    'Dovra couldn’t write there ([local path]). Try again.',
  ],
  ['see https://example.test/home/a?b (file:///home/ada/x)', 'see [URL] ([URL])'],
  ['ask ada.l+x@mail.example.org', 'ask [email]'],
  ['ask jürgen.weiß@example.org', 'ask [email]'],
  ['a'.repeat(3000), 'a'.repeat(2000)],
])('takes what is private out of %j', (text, scrubbed) => {
  expect(scrubReportError(text)).toBe(scrubbed);
});

it.each([
  ['https://account.dovra.example/api', false],
  ['https://example.org/api', false],
  ['https://reports.example.com/api', false],
  ['http://account.dovra.app/api', false],
  ['https://localhost/api', false],
  ['https://account.dovra.app/api', true],
])('sends reports to a real intake only: %s', (intake, enabled) => {
  expect(supportSubmissionEnabled(intake)).toBe(enabled);
});
