import { expect, it } from 'vitest';
import { emptySop } from '../sop';
import { BUILT_IN_TEMPLATES } from '../template/builtInTemplates';
import { normalizeTemplate } from '../template/normalizeTemplate';
import { coverInner } from './cover';

const [modern] = BUILT_IN_TEMPLATES as [(typeof BUILT_IN_TEMPLATES)[0]];
const inner = (design: typeof modern, values = {}) => coverInner(design, { values, sop: emptySop });

it('shrinks a title only when its box is too small for it', () => {
  const size = (title: string) =>
    Number(/font-size: ([\d.]+)pt/.exec(inner(modern, { Guide_Title: title }))?.[1]);
  expect(size('Set up a new colleague')).toBe(34);
  expect(size('Set up a new colleague '.repeat(6))).toBeLessThan(30);
  // Its words leave lines partly empty.
  const title =
    'Approve a supplier invoice that needs two signatures and an attachment before the end of the month';
  expect(size(title)).toBeLessThan(27);
});

it('draws nothing that a shared design could smuggle in', () => {
  const elements = [
    { kind: 'image', src: 'https://example.com/pixel.png' },
    { kind: 'image', src: 'data:image/png;base64,AA==" onload="alert(1)' },
    { kind: 'text', text: '<img src=x>', look: { font: `x'"><script>`, color: '#fff;}</style>' } },
    { kind: 'shape', fill: 'url(https://example.com)' },
  ];
  const html = inner(normalizeTemplate({ cover: { elements } }));
  expect(html).not.toMatch(/<img|<script|onload|example\.com|<\/style/);
  expect(html).toContain('&lt;img src=x&gt;');
});
