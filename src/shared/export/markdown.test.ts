import { expect, it } from 'vitest';
import { renderMarkdown } from './markdown';
import { defaultExportOptions } from './options';
import { testDocument, testGuide } from './testGuide';

const callout = { id: 'c', type: 'info', position: 'before-title', title: '', description: '' } as const;
const doc = testDocument(
  [
    {
      id: 'a',
      title: 'Click *Save*',
      imagePath: '01.png',
      settings: { branches: [{ id: 'b', label: 'Done', target: 'end' }] },
    },
    { id: 'b', parentId: 'a', title: '', description: '<p>Text</p>' },
    {
      id: 'c',
      settings: {
        contentBlock: true,
        textBlocks: [
          callout,
          {
            ...callout,
            position: 'after-image',
            type: 'error',
            title: 'Stop',
            description: '<p>One</p><p>Two</p>',
          },
        ],
      },
    },
  ],
  { guide: testGuide({ title: '</title><script>alert(1)</script>', description: '<p>Hello</p>' }) },
);
const render = (options = {}) =>
  renderMarkdown({ doc, options: { ...defaultExportOptions, ...options }, imageRef: (image) => image.name });

it('writes the whole guide', () => {
  expect(render({ checkboxes: true })).toBe(`# \\</title\\>\\<script\\>alert(1)\\</script\\>

Hello

- 1. [Click \\*Save\\*](#step-a)
  - 1.1. [Untitled step](#step-b)

<a id="step-a"></a>

## [ ] 1. Click \\*Save\\*

![Click \\*Save\\*](images/01.png)

**Choose your path**

- If Done, you’re done.

<a id="step-b"></a>

### [ ] 1.1. Untitled step

Text

> [!NOTE]
>

<a id="step-c"></a>

##

> [!CAUTION]
> **Stop**
>
> One
>
> Two
`);
});

it('leaves out what the options switch off', () => {
  const text = render({ includeIntro: false, toc: false, numbering: false, markdownCallouts: 'plain' });
  expect(text).not.toMatch(/Hello|<a id|1\. |\[!/);
  expect(text).toContain('> **CAUTION**\n> **Stop**');
});
