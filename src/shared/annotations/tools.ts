import type { AnnotationKind } from '.';

const TABLE = [
  ['select', 'Select', 'V', 'Select, move and resize. Drag on empty space to select several.'],
  ['arrow', 'Arrow', 'A', 'Drag to draw an arrow. Shift snaps to 45°.'],
  ['line', 'Line', 'L', 'Drag to draw a line. Shift snaps to 45°.'],
  ['rect', 'Rectangle', 'R', 'Drag to draw a box. Shift draws a square.'],
  ['ellipse', 'Ellipse', 'O', 'Drag to draw an ellipse. Shift draws a circle.'],
  ['pen', 'Pen', 'P', 'Draw freehand.'],
  ['highlight', 'Highlighter', 'H', 'Drag over text to highlight it.'],
  ['text', 'Text', 'T', 'Click to add text, or drag to set its width.'],
  ['callout', 'Callout', 'U', 'Drag from what you point at to where the bubble goes.'],
  ['badge', 'Number', 'N', 'Click to add numbered markers: 1, 2, 3…'],
  ['stamp', 'Icon', 'S', 'Click to place an icon. Pick from over 1,500 in the panel on the right.'],
  ['keys', 'Keys', 'K', 'Click to show a keyboard shortcut, like Ctrl + C. Type the keys in the panel.'],
  ['spotlight', 'Spotlight', 'F', 'Drag around what matters; everything else is dimmed.'],
  ['magnify', 'Magnifier', 'M', 'Drag over a small detail to show it enlarged.'],
  ['blur', 'Blur', 'B', 'Drag over private info to hide it (blur, pixelate or solid).'],
  ['redact', 'Redact words', 'W', 'Click recognized words (or drag across them) to hide them.'],
  ['grab', 'Copy text', 'G', 'Click a word or drag across lines to copy the text.'],
  ['image', 'Picture', 'I', 'Place a picture, like a logo, on the screenshot.'],
  ['crop', 'Crop', 'C', 'Drag to choose the visible area. Enter to apply.'],
] as const;

export const TOOLS = TABLE.map(([tool, label, key, hint]) => ({ tool, label, key, hint }));

export type ListedTool = (typeof TOOLS)[number]['tool'];
/** The eyedropper is chosen from the colour swatches only. */
export type EditorTool = ListedTool | 'eyedropper';

export function toolByKey(key: string): ListedTool | undefined {
  return TOOLS.find((entry) => entry.key === key.toUpperCase())?.tool;
}

export function toolEntry(tool: EditorTool) {
  return TOOLS.find((entry) => entry.tool === tool);
}

export const picksWords = (tool: EditorTool) => tool === 'grab' || tool === 'redact';

export const KIND_LABELS: Record<AnnotationKind, string> = {
  'click-marker': 'Click marker',
  cursor: 'Cursor',
  blur: 'Blur',
  rect: 'Rectangle',
  ellipse: 'Ellipse',
  arrow: 'Arrow',
  pen: 'Drawing',
  text: 'Text',
  callout: 'Callout',
  badge: 'Number',
  highlight: 'Highlight',
  spotlight: 'Spotlight',
  magnify: 'Magnifier',
  stamp: 'Icon',
  keys: 'Keys',
  image: 'Picture',
};

/** What each drawing tool draws. */
export const TOOL_KIND: Partial<Record<EditorTool, AnnotationKind>> = {
  rect: 'rect',
  ellipse: 'ellipse',
  arrow: 'arrow',
  line: 'arrow',
  pen: 'pen',
  text: 'text',
  callout: 'callout',
  badge: 'badge',
  highlight: 'highlight',
  spotlight: 'spotlight',
  blur: 'blur',
  magnify: 'magnify',
  stamp: 'stamp',
  keys: 'keys',
};
