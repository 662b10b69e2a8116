import { describe, expect, it } from 'vitest';
import { defaultExportOptions } from '../export/options';
import type { DocumentTemplate } from '../export/template';
import { BUILT_IN_TEMPLATES } from '../export/template/builtInTemplates';
import { activeBrand, brandOptions, defaultBrand, fontStack } from '.';
import { brandTemplate } from './brandTemplate';

const kit = {
  ...defaultBrand,
  enabled: true,
  name: 'Acme',
  logo: 'data:logo',
  color: '#7c3aed',
  font: 'Calibri',
  headingFont: 'Georgia',
};
const design = (id: string) => BUILT_IN_TEMPLATES.find((template) => template.id === id)!;

it('mends the kit that is applied', () => {
  expect(activeBrand({ ...kit, enabled: false })).toBeNull();
  expect(activeBrand({ ...kit, color: 'blue', font: ' ' })).toMatchObject({
    color: '#1f66dd',
    font: 'Segoe UI',
  });
});

it('fills only what an export leaves empty', () => {
  const cover = { ...defaultExportOptions.cover, author: 'Ann' };
  const options = brandOptions({ ...defaultExportOptions, cover }, kit);
  expect(options).toMatchObject({
    accent: kit.color,
    font: kit.font,
    cover: { author: 'Ann', logo: kit.logo },
  });
});

it.each([
  ['Georgia', "'Georgia', 'Segoe UI', system-ui, -apple-system, sans-serif"],
  [
    `x"; } body { display: none`,
    "'x  body  display: none', 'Segoe UI', system-ui, -apple-system, sans-serif",
  ],
  ['', "'Segoe UI', system-ui, -apple-system, sans-serif"],
])('font list of "%s"', (font, stack) => expect(fontStack(font)).toBe(stack));

describe('brandTemplate', () => {
  const lastElements = (template: DocumentTemplate) =>
    template.cover.elements.slice(-2).map((element) => element.id);

  it('replaces the accent and the fonts, and nothing else', () => {
    const { body, cover, header, footer } = brandTemplate(design('builtin-modern'), kit);
    expect(body).toMatchObject({
      accent: kit.color,
      text: { font: 'Calibri' },
      stepTitle: { font: 'Georgia', color: '#0f172a' },
    });
    expect(cover.elements[0]).toMatchObject({ kind: 'shape', fill: kit.color });
    expect(header.left).toMatchObject({ image: kit.logo, text: '[[Guide_Title]]' });
    expect(footer.right.image).toBe('');
  });

  it('puts the logo on a white plate where the cover is coloured', () => {
    expect(lastElements(brandTemplate(design('builtin-corporate'), kit))).toEqual([
      'brand-logo-back',
      'brand-logo',
    ]);
    expect(lastElements(brandTemplate(design('builtin-modern'), kit))[0]).not.toBe('brand-logo-back');
    expect(brandTemplate(design('builtin-minimal'), kit).cover.elements).toEqual([]);
  });

  it('keeps the title readable on a cover in any brand colour', () => {
    const titleIn = (color: string) => {
      const { elements } = brandTemplate(design('builtin-corporate'), { ...kit, color }).cover;
      return elements.find((element) => element.kind === 'text')?.look.color;
    };
    expect(titleIn('#0b2a6b')).toBe('#ffffff');
    expect(titleIn('#facc15')).toBe('#0f172a');
  });

  it('leaves running text its colour, also where that is the accent', () => {
    const { accent, text } = design('builtin-sop').body;
    expect(text.color).toBe(accent);
    expect(brandTemplate(design('builtin-sop'), kit).body.text.color).toBe(accent);
  });

  it('keeps more of a light brand colour on large titles than on small ones', () => {
    const { title, stepTitle } = brandTemplate(design('builtin-minimal'), { ...kit, color: '#e6a500' }).body;
    const red = (color: string) => Number.parseInt(color.slice(1, 3), 16);
    expect([red('#e6a500') > red(title.color), red(title.color) > red(stepTitle.color)]).toEqual([
      true,
      true,
    ]);
  });
});
