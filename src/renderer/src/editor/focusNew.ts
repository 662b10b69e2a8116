import { glideTo } from './glideTo';
import { useEditor } from './store';
import { dropField, enterField } from './strayTyping';

const TRIES = 30;
const PAUSE_MS = 33;

/** Hands over the element with this mark as soon as it is drawn, within a second. */
function whenDrawn(mark: string, id: string, found: (element: HTMLElement) => void, tries = TRIES): void {
  const element = document.querySelector<HTMLElement>(`[${mark}="${CSS.escape(id)}"]`);
  if (element) found(element);
  else if (tries > 0) setTimeout(() => whenDrawn(mark, id, found, tries - 1), PAUSE_MS);
  else dropField();
}

/** Selects a new step and puts the cursor into its title. */
export function focusSoon(id: string | undefined): void {
  if (!id) {
    dropField();
    return;
  }
  useEditor.getState().select(id);
  whenDrawn('data-step-title', id, (title) => {
    glideTo(title, 'center');
    enterField(title, { preventScroll: true });
  });
}

/** Puts the cursor into the field of a new choice or callout. */
export function focusField(mark: 'data-branch' | 'data-callout', id: string): void {
  whenDrawn(mark, id, (field) => enterField(field));
}
