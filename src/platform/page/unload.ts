import { SET_LEAVING } from '../bridge/messages';
import { tell } from './bridgeHost';

/**
 * The engine asks a page before its window closes, also when the person pressed the frame's close button. The
 * page then says no without being asked itself, so that the question reaches the core, which knows whether the window
 * shall close, hide or stay. Only what is really to be left is asked, and what the page says goes along.
 */
export function guardUnload(): void {
  let leaving = false;
  let reloading = false;
  Object.assign(globalThis, {
    [SET_LEAVING]: (value: boolean) => {
      leaving = value;
    },
  });
  window.navigation?.addEventListener('navigate', (event) => {
    reloading = event.navigationType === 'reload';
  });
  window.addEventListener('beforeunload', (event) => {
    if (!event.isTrusted) return;
    event.stopImmediatePropagation();
    const refused = (leaving || reloading) && pageRefuses();
    // Loading itself again is the page's own affair.
    if (reloading && !refused) return;
    event.preventDefault();
    tell({ kind: 'unload', leaving: leaving || reloading, refused });
    leaving = false;
    reloading = false;
  });
}

function pageRefuses(): boolean {
  const question = document.createEvent('BeforeUnloadEvent') as BeforeUnloadEvent;
  question.initEvent('beforeunload', false, true);
  window.dispatchEvent(question);
  return question.defaultPrevented || question.returnValue !== '';
}
