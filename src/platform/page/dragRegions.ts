import { tell } from './bridgeHost';

/** Where a page says `app-region: drag`, the pointer moves the window as it does at a title bar. */
export function dragWindow(): void {
  let from: { x: number; y: number } | null = null;
  window.addEventListener('pointerdown', (event) => {
    if (event.button !== 0 || !isHandle(event.target)) return;
    event.target.setPointerCapture(event.pointerId);
    from = { x: event.screenX, y: event.screenY };
    tell({ kind: 'drag', by: null });
  });
  window.addEventListener('pointermove', (event) => {
    if (from) tell({ kind: 'drag', by: { x: event.screenX - from.x, y: event.screenY - from.y } });
  });
  window.addEventListener('lostpointercapture', () => {
    from = null;
  });
}

function isHandle(target: EventTarget | null): target is Element {
  let element = target instanceof Element ? target : null;
  while (element) {
    const region = getComputedStyle(element).getPropertyValue('app-region');
    if (region === 'drag' || region === 'no-drag') return region === 'drag';
    element = element.parentElement;
  }
  return false;
}
