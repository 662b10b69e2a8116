import { expect, it } from 'vitest';
import { emptySop } from '../sop';
import { normalizeTemplate } from '../template/normalizeTemplate';
import { testDocument } from '../testGuide';
import { renderCoverHtml } from './cover';

it('draws nothing that a shared design could smuggle in', () => {
  const elements = [
    { kind: 'image', src: 'https://example.com/pixel.png' },
    { kind: 'image', src: 'data:image/png;base64,AA==" onload="alert(1)' },
    { kind: 'text', text: '<img src=x>', look: { font: `x'"><script>`, color: '#fff;}</style>' } },
    { kind: 'shape', fill: 'url(https://example.com)' },
  ];
  const design = normalizeTemplate({ cover: { background: '#fff;}</style>', elements } });
  const html = renderCoverHtml(design, { doc: testDocument([]), values: {}, sop: emptySop });
  // The page's own style sheet ends once.
  expect(html.match(/<img|<script|onload|example\.com|<\/style/g)).toEqual(['</style']);
  expect(html).toContain('&lt;img src=x&gt;');
});
