import { hasText } from '@shared/annotations/drawShape';
import { translate } from '@shared/annotations/geometry';
import { toolByKey } from '@shared/annotations/tools';
import { shortcutKey } from '@/lib/shortcutKey';
import { annotationClipboard, copySelection, pasteAnnotations } from '../actions/clipboard';
import { duplicateSelection, restack, startTyping } from '../actions/marks';
import { goRelative } from '../actions/otherSteps';
import { currentZoom } from '../canvas/viewport';
import { annotate, selectedMarks } from '../store';

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>;

/** `system-paste` leaves the key to the browser, whose paste event then brings the clipboard's picture. */
type Shortcut = (() => unknown) | 'system-paste' | undefined;

const ZOOM_STEP = 1.25;
export const zoomIn = () => annotate().setZoom((annotate().zoom ?? currentZoom()) * ZOOM_STEP);
export const zoomOut = () => annotate().setZoom((annotate().zoom ?? currentZoom()) / ZOOM_STEP);

const NUDGES: Record<string, [dx: number, dy: number]> = {
  arrowleft: [-1, 0],
  arrowright: [1, 0],
  arrowup: [0, -1],
  arrowdown: [0, 1],
};

/** What the image editor does on this key; undefined when the key is not its own at this moment. */
export function shortcutFor(press: KeyPress, pickImage: () => void): Shortcut {
  const key = shortcutKey(press);
  if (press.ctrlKey || press.metaKey) return withCtrl(key, press.shiftKey);

  const { tool, deleteSelected, updateSelected, select, setTool, close } = annotate();
  const [first, second] = selectedMarks();
  if (key === 'delete' || key === 'backspace') return deleteSelected;
  if (key === 'pagedown') return () => goRelative(1);
  if (key === 'pageup') return () => goRelative(-1);
  if (first) {
    const nudge = NUDGES[key];
    const by = press.shiftKey ? 10 : 1;
    if (nudge) return () => updateSelected((mark) => translate(mark, nudge[0] * by, nudge[1] * by));
    if (key === ']') return () => restack('front');
    if (key === '[') return () => restack('back');
    if (key === 'enter' && !second && tool !== 'crop' && hasText(first)) return () => startTyping(first.id);
    if (key === 'escape') return () => select([]);
  }
  if (key === 'escape') return tool === 'select' ? close : () => setTool('select');
  const chosen = press.altKey || press.shiftKey ? undefined : toolByKey(key);
  return chosen === 'image' ? pickImage : chosen && (() => setTool(chosen));
}

function withCtrl(key: string, shift: boolean): Shortcut {
  const { annotations, undo, redo, select, deleteSelected, setZoom } = annotate();
  switch (key) {
    case 'z':
      return shift ? redo : undo;
    case 'y':
      return redo;
    case 'a':
      return () => select(annotations.map(({ id }) => id));
    case 'c':
    case 'x':
      if (selectedMarks().length === 0) return undefined;
      return () => {
        copySelection();
        if (key === 'x') deleteSelected();
      };
    case 'v':
      return annotationClipboard.items.length > 0 ? pasteAnnotations : 'system-paste';
    case 'd':
      return duplicateSelection;
    case '=':
    case '+':
      return zoomIn;
    case '-':
      return zoomOut;
    case '0':
      return () => setZoom(null);
    case '1':
      return () => setZoom(1);
    default:
      return undefined;
  }
}
