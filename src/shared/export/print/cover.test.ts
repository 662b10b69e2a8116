import { expect, it } from 'vitest';
import { emptySop } from '../sop';
import { normalizeTemplate } from '../template/normalizeTemplate';
import { coverInner } from './cover';

it('draws nothing that a shared design could smuggle in', () => {
  const elements = [
    { kind: 'image', src: 'https://example.com/pixel.png' },
    { kind: 'image', src: 'data:image/png;base64,AA==" onload="alert(1)' },
    { kind: 'text', text: '<img src=x>', look: { font: `x'"><script>`, color: '#fff;}</style>' } },
    { kind: 'shape', fill: 'url(https://example.com)' },
  ];
  const html = coverInner(normalizeTemplate({ cover: { elements } }), { values: {}, sop: emptySop });
  expect(html).not.toMatch(/<img|<script|onload|example\.com|<\/style/);
  expect(html).toContain('&lt;img src=x&gt;');
});
