import type {
  CoverElement,
  CoverLine,
  CoverShape,
  CoverTable,
  CoverText,
  DocumentTemplate,
  TextLook,
} from '.';
import { band, baseBody, basePage, look, newElementId, sections } from './parts';

type Box = [x: number, y: number, w: number, h: number];

function box([x, y, w, h]: Box) {
  return { id: newElementId(), x, y, w, h };
}

function text(
  at: Box,
  place: `${CoverText['align']} ${CoverText['valign']}`,
  content: string,
  textLook: TextLook,
  lineHeight: number,
): CoverText {
  const [align, valign] = place.split(' ') as [CoverText['align'], CoverText['valign']];
  return {
    ...box(at),
    kind: 'text',
    text: content,
    look: textLook,
    align,
    valign,
    background: '',
    lineHeight,
  };
}

function shape(at: Box, fill: string, radius = 0): CoverShape {
  return { ...box(at), kind: 'shape', shape: 'rect', fill, stroke: '', strokeWidth: 0, radius, opacity: 1 };
}

function line(at: Box, strokeWidth: number): CoverLine {
  return { ...box(at), kind: 'line', stroke: '#1e293b', strokeWidth, dashed: false };
}

function controlTable(at: Box, textLook: TextLook): CoverTable {
  return { ...box(at), kind: 'table', table: 'control', look: textLook, accent: '#e2e8f0' };
}

function cover(elements: CoverElement[], background = '', pageBorder = false): DocumentTemplate['cover'] {
  return { enabled: true, background, pageBorder, elements };
}

const SANS = 'Segoe UI';

export function modern(): DocumentTemplate {
  return {
    id: 'builtin-modern',
    name: 'Modern',
    builtIn: true,
    version: 1,
    page: basePage,
    cover: cover([
      shape([8, 34, 1.4, 22], '#1f66dd'),
      text([12, 34, 78, 12], 'left bottom', '[[Guide_Title]]', look(SANS, 34, '#0f172a', true), 1.15),
      text([12, 47, 78, 5], 'left top', '[[Date]] · [[Step_Count]] steps', look(SANS, 12, '#64748b'), 1.3),
    ]),
    header: band({ left: '[[Guide_Title]]' }),
    footer: band({ right: '[[Page]] / [[Pages]]' }),
    body: baseBody,
    sections: sections(['intro', 'toc', 'steps'], ['steps']),
  };
}

function classicSop(): DocumentTemplate {
  const [sans, serif] = ['Calibri', 'Cambria'];
  return {
    id: 'builtin-sop',
    name: 'Classic SOP',
    builtIn: true,
    version: 1,
    page: {
      ...basePage,
      margins: { top: 24, right: 18, bottom: 22, left: 18 },
      border: { style: 'solid', width: 1, color: '#1e293b', inset: 9, radius: 0 },
    },
    cover: cover(
      [
        text([10, 9, 80, 4], 'center middle', '[[Department]]', look(sans, 11, '#475569', true), 1.2),
        line([10, 15, 80, 0], 1.5),
        text(
          [10, 22, 80, 6],
          'center middle',
          'STANDARD OPERATING PROCEDURE',
          look(sans, 13, '#334155', true),
          1.2,
        ),
        text([10, 30, 80, 14], 'center middle', '[[Guide_Title]]', look(serif, 28, '#0f172a', true), 1.15),
        controlTable([15, 52, 70, 26], look(sans, 10)),
        line([10, 88, 80, 0], 1),
        text(
          [10, 89.5, 80, 4],
          'center top',
          'Controlled document. Printed copies are for reference only.',
          look(sans, 8, '#64748b', false, true),
          1.2,
        ),
      ],
      '',
      true,
    ),
    header: band(
      { center: '[[Guide_Title]]', right: '[[Doc_Number]] · Rev. [[Revision]]' },
      { divider: true },
    ),
    footer: band(
      { left: 'Effective [[Effective_Date]]', right: 'Page [[Page]] of [[Pages]]' },
      { divider: true },
    ),
    body: {
      ...baseBody,
      title: look(serif, 22, '#0f172a', true),
      heading: look(serif, 14, '#0f172a', true),
      stepTitle: look(sans, 12, '#0f172a', true),
      text: look(sans, 10.5, '#1e293b'),
      accent: '#1e293b',
      badge: 'text',
      dividers: true,
      screenshot: { width: 90, border: true, borderColor: '#94a3b8', radius: 0, shadow: false },
      callouts: 'outlined',
    },
    sections: sections(
      [
        'purpose',
        'scope',
        'responsibilities',
        'definitions',
        'prerequisites',
        'toc',
        'steps',
        'revisions',
        'signoff',
      ],
      ['toc', 'steps'],
    ),
  };
}

function minimal(): DocumentTemplate {
  const serif = 'Georgia';
  const ink = '#111827';
  return {
    id: 'builtin-minimal',
    name: 'Minimal',
    builtIn: true,
    version: 1,
    page: { ...basePage, margins: { top: 20, right: 22, bottom: 20, left: 22 } },
    cover: { enabled: false, background: '', pageBorder: false, elements: [] },
    header: band({}, { enabled: false }),
    footer: band({ center: '[[Page]]' }),
    body: {
      ...baseBody,
      title: look(serif, 26, ink, true),
      heading: look(serif, 15, ink, true),
      stepTitle: look(serif, 13, ink, true),
      text: look(serif, 11, '#374151'),
      accent: ink,
      badge: 'square',
      screenshot: { width: 100, border: false, borderColor: '#e5e7eb', radius: 0, shadow: false },
      callouts: 'bar',
    },
    sections: sections(['intro', 'steps']),
  };
}

function corporate(): DocumentTemplate {
  const blue = '#0f3d91';
  return {
    id: 'builtin-corporate',
    name: 'Corporate',
    builtIn: true,
    version: 1,
    page: basePage,
    cover: cover([
      shape([0, 0, 100, 42], blue),
      text([9, 20, 82, 12], 'left bottom', '[[Guide_Title]]', look(SANS, 32, '#ffffff', true), 1.15),
      text([9, 33, 82, 5], 'left top', '[[Department]]', look(SANS, 13, '#dbeafe'), 1.2),
      text([9, 50, 82, 5], 'left top', 'Version [[Revision]] · [[Date]]', look(SANS, 11, '#475569'), 1.2),
      text([9, 90, 82, 4], 'left top', 'Owner: [[Owner]]', look(SANS, 10, '#64748b'), 1.2),
    ]),
    header: band({ left: '[[Guide_Title]]', right: '[[Department]]' }, { divider: true }),
    footer: band({ left: '[[Doc_Number]]', right: 'Page [[Page]] of [[Pages]]' }, { divider: true }),
    body: {
      ...baseBody,
      accent: blue,
      layout: 'right',
      screenshot: { width: 100, border: true, borderColor: '#cbd5e1', radius: 3, shadow: true },
    },
    sections: sections(['intro', 'toc', 'steps'], ['steps']),
  };
}

function training(): DocumentTemplate {
  return {
    id: 'builtin-training',
    name: 'Training handout',
    builtIn: true,
    version: 1,
    page: {
      ...basePage,
      orientation: 'landscape',
      margins: { top: 14, right: 16, bottom: 14, left: 16 },
    },
    cover: cover(
      [
        text([10, 30, 80, 16], 'center middle', '[[Guide_Title]]', look(SANS, 36, '#0f172a', true), 1.15),
        text(
          [10, 50, 80, 6],
          'center top',
          'Follow along and tick each step as you go',
          look(SANS, 15, '#475569'),
          1.3,
        ),
        shape([42, 64, 16, 1], '#1f66dd', 2),
      ],
      '#f0f7ff',
    ),
    header: band({}, { enabled: false }),
    footer: band({ left: '[[Guide_Title]]', right: '[[Page]] / [[Pages]]' }),
    body: {
      ...baseBody,
      stepTitle: look(SANS, 16, '#0f172a', true),
      text: look(SANS, 12, '#334155'),
      layout: 'right',
      flow: 'one-per-page',
      checkboxes: true,
    },
    sections: sections(['intro', 'steps']),
  };
}

export const BUILT_IN_TEMPLATES: readonly DocumentTemplate[] = [
  modern(),
  classicSop(),
  minimal(),
  corporate(),
  training(),
];

export const DEFAULT_TEMPLATE_ID = 'builtin-modern';

export function isBuiltIn(id: string): boolean {
  return BUILT_IN_TEMPLATES.some((design) => design.id === id);
}
