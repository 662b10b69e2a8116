import { useState } from 'react';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { annotate } from '../store';
import { isEditorKey, noteFocus } from '../window/keyTarget';

/** Enter leaves the crop tool, which applies the crop. Returns whether Space is held. */
export function useCanvasKeys(): boolean {
  const [spaceHeld, setSpaceHeld] = useState(false);
  useWindowEvent('focusin', noteFocus);
  useWindowEvent('keydown', (event) => {
    if (!isEditorKey(event)) return;
    const { tool, base, setTool } = annotate();
    if (event.key === ' ') setSpaceHeld(true);
    else if (event.key !== 'Enter' || tool !== 'crop') return;
    else if (!base) setTool('select');
    event.preventDefault();
  });
  useWindowEvent('keyup', ({ key }) => key === ' ' && setSpaceHeld(false));
  useWindowEvent('blur', () => setSpaceHeld(false));
  return spaceHeld;
}
