import { expect, it } from 'vitest';
import { htmlToText } from './plainText';

it.each([
  ['<p>One</p><p>Two<br>lines</p>', 'One\nTwo\nlines'],
  ['<ul><li>One</li><li>Two</li></ul>', '• One\n\n• Two'],
  ['<p>a</p><script>b</script><p>c</p>', 'a\nbc'],
  ['<h5>Title</h5><blockquote><p>x  y</p></blockquote><p></p><p>z</p>', 'Title\nx  y\n\nz'],
])('gives the text of %s', (html, text) => {
  expect(htmlToText(html)).toBe(text);
});
