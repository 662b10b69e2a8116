import { describe, expect, it } from 'vitest';
import { BUILT_IN_TEMPLATES } from './builtInTemplates';
import { normalizeTemplate } from './normalizeTemplate';
import { SECTION_KINDS } from './parts';

/** Element ids are given anew each time. */
const withoutIds = (value: unknown) =>
  JSON.parse(JSON.stringify(value, (key, part) => (key === 'id' ? '' : part)));

describe('normalizeTemplate', () => {
  it.each(BUILT_IN_TEMPLATES)('keeps every part of $name', (design) => {
    expect(normalizeTemplate(structuredClone(design))).toEqual({ ...design, builtIn: false });
  });

  it.each([[null], ['text'], [[{}]]])('makes Modern of %o', (value) => {
    const [modern] = BUILT_IN_TEMPLATES;
    expect(withoutIds(normalizeTemplate(value))).toEqual(withoutIds({ ...modern, builtIn: false }));
  });

  it('replaces what is missing, of the wrong type or out of range', () => {
    const design = normalizeTemplate({
      name: `  ${'x'.repeat(100)}`,
      future: 1,
      page: { size: 'A0', margins: { top: -5, left: 80, right: '9' }, border: null },
      body: { badge: 'star', accent: 5, spacing: 3, screenshot: { width: 5 } },
    });
    expect(design.name).toBe('x'.repeat(80));
    expect(design).not.toHaveProperty('future');
    expect(design.page).toMatchObject({
      size: 'A4',
      margins: { top: 0, right: 16, bottom: 18, left: 60 },
      border: { style: 'none' },
    });
    expect(design.body).toMatchObject({
      badge: 'circle',
      accent: '#1f66dd',
      spacing: 3,
      screenshot: { width: 20 },
    });
  });

  it('has every section once and always the steps', () => {
    const { sections } = normalizeTemplate({
      sections: [
        { kind: 'steps', enabled: false, title: 'Do this' },
        { kind: 'intro', enabled: true },
        { kind: 'intro', title: 'Again' },
        { kind: 'unknown' },
      ],
    });
    expect(sections.slice(0, 2)).toEqual([
      { kind: 'steps', enabled: true, title: 'Do this', newPage: false },
      { kind: 'intro', enabled: true, title: 'Introduction', newPage: false },
    ]);
    expect(sections.map((section) => section.kind).sort()).toEqual([...SECTION_KINDS].sort());
  });

  it('drops unknown cover elements and tells the others apart', () => {
    const { elements } = normalizeTemplate({
      cover: {
        elements: [
          { kind: 'video' },
          { kind: 'image', id: 'a' },
          { kind: 'text', id: 'a', x: 900, align: 'justify' },
          5,
        ],
      },
    }).cover;
    expect(elements).toMatchObject([
      { kind: 'image', id: 'a', x: 10, y: 10, w: 30, h: 15 },
      { kind: 'text', x: 150, align: 'left' },
    ]);
    expect(new Set(elements.map((element) => element.id)).size).toBe(2);
  });
});
