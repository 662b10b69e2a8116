import { cutText, objectOrNull, objectsIn, oneOf, textOr } from '../../json';
import { num } from '../safeValues';
import type { CoverElement, CoverImage, DocumentTemplate, PaperSize, TemplateSection } from '.';
import { BUILT_IN_TEMPLATES, DEFAULT_TEMPLATE_ID, modern } from './builtInTemplates';
import { newElementId, PAPER_MM, SECTION_KINDS, SECTION_LABELS } from './parts';

const EMPTY_IMAGE: CoverImage = {
  id: '',
  kind: 'image',
  x: 10,
  y: 10,
  w: 30,
  h: 15,
  src: '',
  fit: 'contain',
  radius: 0,
};

/** A complete, valid design out of anything that was saved or imported. */
export function normalizeTemplate(value: unknown): DocumentTemplate {
  const base: DocumentTemplate = { ...modern(), builtIn: false };
  const saved = objectOrNull(value);
  if (!saved) return base;

  const { page, cover, body, header, footer } = mergeKnown(base, saved);
  const { border, watermark, margins } = page;
  const elements = objectOrNull(saved.cover)?.elements;
  return {
    id: textOr(saved.id, '') || DEFAULT_TEMPLATE_ID,
    name: cutText(textOr(saved.name, '').trim(), 80) || 'Untitled template',
    builtIn: false,
    version: 1,
    page: {
      ...page,
      size: oneOf(page.size, Object.keys(PAPER_MM) as PaperSize[], 'A4'),
      orientation: oneOf(page.orientation, ['portrait', 'landscape'], 'portrait'),
      margins: {
        top: num(margins.top, 0, 60),
        right: num(margins.right, 0, 60),
        bottom: num(margins.bottom, 0, 60),
        left: num(margins.left, 0, 60),
      },
      border: {
        ...border,
        style: oneOf(border.style, ['none', 'solid', 'double', 'dashed', 'dotted'], 'none'),
      },
      watermark: { ...watermark, placement: oneOf(watermark.placement, ['over', 'behind'], 'over') },
    },
    cover: {
      ...cover,
      elements: withOwnIds(
        Array.isArray(elements)
          ? elements.flatMap((element) => normalizeElement(element) ?? [])
          : cover.elements,
      ),
    },
    header,
    footer,
    body: {
      ...body,
      badge: oneOf(body.badge, ['circle', 'square', 'text', 'none'], 'circle'),
      layout: oneOf(body.layout, ['below', 'right', 'left'], 'below'),
      screenshot: { ...body.screenshot, width: num(body.screenshot.width, 20, 100) },
      callouts: oneOf(body.callouts, ['tinted', 'outlined', 'bar'], 'tinted'),
      flow: oneOf(body.flow, ['keep-together', 'one-per-page', 'flow'], 'keep-together'),
    },
    sections: normalizeSections(saved.sections),
  };
}

/** The base with the values that have the type expected of them; unknown keys are dropped. */
function mergeKnown<T>(base: T, value: unknown): T {
  const [known, given] = [objectOrNull(base), objectOrNull(value)];
  if (!known || !given) return base;
  const merged = Object.entries(known).map(([key, fallback]) => {
    if (!Object.hasOwn(given, key)) return [key, fallback];
    const own = given[key];
    if (objectOrNull(fallback)) return [key, mergeKnown(fallback, own)];
    const fits = Array.isArray(fallback) ? Array.isArray(own) : typeof own === typeof fallback;
    return [key, fits ? own : fallback];
  });
  return Object.fromEntries(merged) as T;
}

/** The element made complete, or null for one of no known kind. */
function normalizeElement(value: unknown): CoverElement | null {
  const kind = objectOrNull(value)?.kind;
  const base = [...BUILT_IN_TEMPLATES.flatMap((design) => design.cover.elements), EMPTY_IMAGE].find(
    (element) => element.kind === kind,
  );
  if (!base) return null;
  const merged = mergeKnown({ ...base, id: '' }, value);
  const element = {
    ...merged,
    id: merged.id || newElementId(),
    x: num(merged.x, -50, 150),
    y: num(merged.y, -50, 150),
    w: num(merged.w, 0, 200),
    h: num(merged.h, 0, 200),
  };
  switch (element.kind) {
    case 'text':
      return {
        ...element,
        align: oneOf(element.align, ['left', 'center', 'right'], 'left'),
        valign: oneOf(element.valign, ['top', 'middle', 'bottom'], 'top'),
      };
    case 'image':
      return { ...element, fit: oneOf(element.fit, ['contain', 'cover'], 'contain') };
    case 'shape':
      return { ...element, shape: oneOf(element.shape, ['rect', 'ellipse'], 'rect') };
    case 'table':
      return { ...element, table: 'control' };
    case 'line':
      return element;
  }
}

/** Editors tell elements apart by id: a repeated one gets an id of its own. */
function withOwnIds(elements: CoverElement[]): CoverElement[] {
  const ids = new Set(elements.map((element) => element.id));
  const seen = new Set<string>();
  return elements.map((element) => {
    const id = seen.has(element.id) ? newElementId(ids) : element.id;
    seen.add(id);
    return id === element.id ? element : { ...element, id };
  });
}

function normalizeSections(value: unknown): TemplateSection[] {
  const saved = new Map<string, TemplateSection>();
  for (const given of objectsIn(value)) {
    const kind = SECTION_KINDS.find((known) => known === given.kind);
    if (!kind || saved.has(kind)) continue;
    const base: TemplateSection = { kind, enabled: false, title: SECTION_LABELS[kind], newPage: false };
    saved.set(kind, mergeKnown(base, given));
  }
  for (const kind of SECTION_KINDS) {
    if (!saved.has(kind)) {
      saved.set(kind, { kind, enabled: false, title: SECTION_LABELS[kind], newPage: false });
    }
  }
  return [...saved.values()].map((section) =>
    section.kind === 'steps' ? { ...section, enabled: true } : section,
  );
}
