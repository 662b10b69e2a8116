import { tell } from './bridgeHost';

/**
 * The engine asks a page before its window closes, also when the person pressed the frame's close button. The
 * page always says no here, so that the question reaches the core, which knows whether the window shall close,
 * hide or stay. What the page itself says goes along.
 */
export function guardUnload(): void {
  let reloading = false;
  window.navigation?.addEventListener('navigate', (event) => {
    reloading = event.navigationType === 'reload';
  });
  window.addEventListener('beforeunload', (event) => {
    if (!event.isTrusted) return;
    event.stopImmediatePropagation();
    const refused = pageRefuses();
    // Loading itself again is the page's own affair.
    if (reloading && !refused) return;
    event.preventDefault();
    tell({ kind: 'unload', refused, reloading });
    reloading = false;
  });
}

function pageRefuses(): boolean {
  const question = document.createEvent('BeforeUnloadEvent') as BeforeUnloadEvent;
  question.initEvent('beforeunload', false, true);
  window.dispatchEvent(question);
  return question.defaultPrevented || question.returnValue !== '';
}
