import type { CoverElement } from '@shared/export/template';
import { look, newElementId } from '@shared/export/template/parts';

type Kind = CoverElement['kind'];
type ElementOf<K extends Kind> = Extract<CoverElement, { kind: K }>;

/** The time keeps it apart from the ids of designs that other runs saved. */
export const freshElementId = () => `${newElementId()}-${Date.now().toString(36)}`;

export function newElement<K extends Kind>(kind: K, src = ''): ElementOf<K> {
  const id = freshElementId();
  const defaults: { [Each in Kind]: ElementOf<Each> } = {
    text: {
      id,
      kind: 'text',
      ...box(20, 45, 60, 8),
      text: 'New text',
      look: look('Segoe UI', 18),
      align: 'center',
      valign: 'middle',
      background: '',
      lineHeight: 1.2,
    },
    image: { id, kind: 'image', ...box(35, 12, 30, 12), src, fit: 'contain', radius: 0 },
    shape: {
      id,
      kind: 'shape',
      ...box(30, 40, 40, 15),
      shape: 'rect',
      fill: '#dbeafe',
      stroke: '',
      strokeWidth: 0,
      radius: 2,
      opacity: 1,
    },
    line: { id, kind: 'line', ...box(15, 50, 70, 0), stroke: '#0f172a', strokeWidth: 1, dashed: false },
    table: {
      id,
      kind: 'table',
      ...box(15, 60, 70, 24),
      table: 'control',
      look: look('Segoe UI', 10),
      accent: '#e2e8f0',
    },
  };
  return defaults[kind];
}

const box = (x: number, y: number, w: number, h: number) => ({ x, y, w, h });

/** The list with the patch laid over one element. */
export function patchElement(list: CoverElement[], id: string, patch: Partial<CoverElement>): CoverElement[] {
  return list.map((element) => (element.id === id ? ({ ...element, ...patch } as CoverElement) : element));
}

export function elementLabel(element: CoverElement): string {
  switch (element.kind) {
    case 'text':
      return `Text: ${element.text.split('\n')[0]?.slice(0, 40) || 'empty'}`;
    case 'image':
      return 'Picture';
    case 'shape':
      return element.shape === 'ellipse' ? 'Ellipse' : 'Rectangle';
    case 'line':
      return 'Line';
    case 'table':
      return 'Document table';
  }
}
