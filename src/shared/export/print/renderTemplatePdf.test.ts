import { describe, expect, it } from 'vitest';
import { emptySop } from '../sop';
import type { DocumentTemplate } from '../template';
import { BUILT_IN_TEMPLATES } from '../template/builtInTemplates';
import { sections } from '../template/parts';
import { testDocument, testGuide } from '../testGuide';
import { renderTemplatePdf } from './renderTemplatePdf';

const [modern, classicSop, minimal] = BUILT_IN_TEMPLATES as [
  DocumentTemplate,
  DocumentTemplate,
  DocumentTemplate,
];
const doc = testDocument(
  [
    { id: 'a', title: 'Introduction' },
    { id: 'b', title: 'Save', imagePath: '01.png' },
    { id: 'c', title: 'Save', parentId: 'b' },
    { id: 'd', settings: { contentBlock: true } },
    { id: 'e' },
  ],
  { guide: testGuide({ title: '</title><script>alert(1)</script>', description: '<p>Hello</p>' }) },
);

function render(template: DocumentTemplate, { of = doc, sop = emptySop, values = {} } = {}) {
  return renderTemplatePdf({ doc: of, template, sop, values, imageSrc: (image) => image.name });
}

function headings(html: string): string[] {
  return [...html.matchAll(/<h[12]>(.*?)<\/h[12]>/g)].map((match) => match[1]!);
}

describe('contents', () => {
  it('leads every entry to its own place, though titles repeat', () => {
    const { body, settings } = render(modern);
    expect(settings.tocTitles).toEqual(['Introduction', 'Save', 'Save', 'Untitled step']);
    expect(settings.tocTargets).toEqual(['step-a', 'step-b', 'step-c', 'step-e']);
    for (const [at, target] of settings.tocTargets!.entries()) {
      expect(body).toContain(`id="${target}"`);
      expect(body).toMatch(new RegExp(`href="#${target}">.*data-n="${at}">00<`));
    }
  });

  it('lists the sections after it, and the steps under their heading', () => {
    const { settings } = render({ ...classicSop, body: { ...classicSop.body, badge: 'text' } });
    expect(settings.tocTitles).toEqual([
      'Steps',
      '1. Introduction',
      '2. Save',
      '2.1. Save',
      '3. Untitled step',
      'Revision history',
      'Approval',
    ]);
  });

  it('is left out for a single step', () => {
    const { body, settings } = render(modern, { of: testDocument([{ id: 'a' }]) });
    expect(settings).not.toHaveProperty('tocTitles');
    expect(headings(body)).toEqual(['Untitled step']);
  });
});

describe('sections', () => {
  it('print only when they have something to say', () => {
    const design = { ...minimal, sections: sections(['purpose', 'scope', 'revisions', 'steps', 'signoff']) };
    const sop = { ...emptySop, revision: '', scope: 'All of us:\r\n- you\n• <b>me</b>' };
    const { body } = render(design, { sop, of: testDocument([]) });
    expect(headings(body)).toEqual(['Guide', 'Scope', 'Steps', 'Approval']);
    expect(body).toContain('<p>All of us:</p><ul dir="auto"><li>you</li><li>&lt;b&gt;me&lt;/b&gt;</li></ul>');
  });
});

it('shows every text of a guide literally', () => {
  const values = { Guide_Title: doc.title };
  for (const template of BUILT_IN_TEMPLATES) {
    const { body, cover, settings } = render(template, { values });
    const pages = [body, cover, settings.header, settings.footer].join('');
    expect(pages).not.toContain('<script');
    expect(pages).toContain('&lt;script&gt;alert(1)');
  }
});

it('asks the core to draw what a page is decorated with', () => {
  const { page } = modern;
  const watermark = { ...page.watermark, text: 'For [[Client]]' };
  const { settings } = render(
    { ...modern, page: { ...page, background: 'red', watermark } },
    { values: { Client: 'A & B' } },
  );
  expect(settings.decoration).toEqual({
    background: '',
    border: null,
    watermark: { ...watermark, text: 'For A & B' },
    onCover: false,
  });
  expect(render(modern).settings).not.toHaveProperty('decoration');
  expect(settings).toMatchObject({ pageSize: { width: 8.268, height: 11.693 }, margins: { left: 0.63 } });
});
