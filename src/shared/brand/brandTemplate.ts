import { inkOn, readableOn, WHITE } from '../colors';
import { safeColor } from '../export/safeValues';
import type {
  CoverElement,
  CoverImage,
  CoverShape,
  CoverText,
  DocumentTemplate,
  TemplateBand,
  TextLook,
} from '../export/template';
import type { BrandKit } from '.';

/** As WCAG counts it. */
const isLarge = ({ size, bold }: TextLook) => size >= (bold ? 14 : 18);

/** Where a logo goes on a cover that has no place for one: the top right corner. */
const LOGO_SPOT = { x: 72, y: 5, w: 19, h: 7 };
const HEADING_SIZE = 18;
const HEADER_LOGO_HEIGHT = 6;

/** A page design in the brand: its accent, its fonts, and the logo on cover and header. */
export function brandTemplate(design: DocumentTemplate, kit: BrandKit | null): DocumentTemplate {
  if (!kit) return design;
  const accent = design.body.accent.toLowerCase();
  const recolor = (color: string, brand = kit.color) =>
    color && color.toLowerCase() === accent ? brand : color;
  const textLook = (look: TextLook) => ({ ...look, font: kit.font, color: recolor(look.color) });
  const headingLook = (look: TextLook) => ({
    ...textLook(look),
    font: kit.headingFont.trim() || kit.font,
  });

  const paper = safeColor(design.page.background, WHITE);
  const bodyHeading = (look: TextLook) => ({
    ...headingLook(look),
    color: recolor(look.color, readableOn(kit.color, paper, isLarge(look))),
  });

  const { page, cover, header, footer, body } = design;
  /** Whether the person's colour takes the place of the one behind a text of the cover. */
  const onBrand = (text: CoverText, at: number) => {
    const below = cover.elements.slice(0, at).findLast((item) => item.kind === 'shape' && covers(item, text));
    const ground = text.background || (below as CoverShape | undefined)?.fill || cover.background;
    return ground.toLowerCase() === accent;
  };

  const element = (item: CoverElement, at: number): CoverElement => {
    switch (item.kind) {
      case 'text': {
        const look = item.look.size >= HEADING_SIZE ? headingLook(item.look) : textLook(item.look);
        // Titles on an accent are light, which a light brand needs to change.
        if (onBrand(item, at) && inkOn(kit.color) !== WHITE) look.color = inkOn(kit.color);
        return { ...item, look, background: recolor(item.background) };
      }
      case 'shape':
        return { ...item, fill: recolor(item.fill), stroke: recolor(item.stroke) };
      case 'line':
        return { ...item, stroke: recolor(item.stroke) };
      case 'table':
        return { ...item, look: textLook(item.look), accent: recolor(item.accent) };
      case 'image':
        return item.src ? item : { ...item, src: kit.logo };
    }
  };

  const elements = cover.elements.map(element);
  const band = (side: TemplateBand) => ({ ...side, look: textLook(side.look) });
  return {
    ...design,
    page: { ...page, border: { ...page.border, color: recolor(page.border.color) } },
    cover: {
      ...cover,
      background: recolor(cover.background),
      elements: cover.enabled ? withLogo(elements, kit.logo) : elements,
    },
    header: withHeaderLogo(band(header), kit.logo),
    footer: band(footer),
    body: {
      ...body,
      accent: kit.color,
      title: bodyHeading(body.title),
      heading: bodyHeading(body.heading),
      stepTitle: bodyHeading(body.stepTitle),
      // A design's accent may be the ink of its text, which has to stay readable.
      text: { ...body.text, font: kit.font },
    },
  };
}

function withLogo(elements: CoverElement[], logo: string): CoverElement[] {
  if (!logo || elements.some((item) => item.kind === 'image' && item.src)) return elements;
  const picture: CoverImage = {
    id: 'brand-logo',
    kind: 'image',
    ...LOGO_SPOT,
    src: logo,
    fit: 'contain',
    radius: 0,
  };
  return elements.some(coversLogoSpot) ? [...elements, LOGO_PLATE, picture] : [...elements, picture];
}

/** Keeps a logo readable on a coloured shape. */
const LOGO_PLATE: CoverShape = {
  id: 'brand-logo-back',
  kind: 'shape',
  x: 70.5,
  y: 3.8,
  w: 22,
  h: 9.4,
  shape: 'rect',
  fill: '#ffffff',
  stroke: '',
  strokeWidth: 0,
  radius: 2,
  opacity: 1,
};

type Box = Pick<CoverElement, 'x' | 'y' | 'w' | 'h'>;

function covers(outer: Box, { x, y, w, h }: Box): boolean {
  return outer.x <= x && outer.y <= y && outer.x + outer.w >= x + w && outer.y + outer.h >= y + h;
}

function coversLogoSpot(item: CoverElement): boolean {
  return item.kind === 'shape' && !/^(?:#fff|#ffffff|)$/i.test(item.fill) && covers(item, LOGO_SPOT);
}

function withHeaderLogo(header: TemplateBand, logo: string): TemplateBand {
  const { left, center, right } = header;
  if (!logo || !header.enabled || left.image || center.image || right.image) return header;
  return {
    ...header,
    left: { ...left, image: logo, imageHeight: left.imageHeight || HEADER_LOGO_HEIGHT },
  };
}
