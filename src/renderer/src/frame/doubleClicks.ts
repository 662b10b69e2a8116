/** What a press is meant for: a control, or else the dialog or the page that it falls on. */
const PLACES = 'a, button, input, label, select, summary, textarea, [contenteditable], [tabindex], body > *';

/** The browser's own limits for a double click. */
const DOUBLE_CLICK_MS = 500;
const DOUBLE_CLICK_PX = 4;

interface Press {
  place: Element | null;
  /** Of the page: what was pressed may have led to another one, which is not drawn yet. */
  address: string;
  x: number;
  y: number;
  time: number;
}

/**
 * Lets a press that belongs to a double click act only where the first one fell: people double-click buttons
 * too, and what the first click opened or uncovered must not take the second one.
 */
export function guardDoubleClicks(): void {
  let first: Press | null = null;
  let refused = false;

  const pressOf = ({ target, clientX, clientY, timeStamp }: MouseEvent): Press => ({
    place: target instanceof Element ? target.closest(PLACES) : null,
    address: window.location.href,
    x: clientX,
    y: clientY,
    time: timeStamp,
  });
  const isElsewhere = ({ place, address }: Press) => place !== first?.place || address !== first.address;
  const refuse = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };

  // The browser counts the clicks only from the next event on.
  window.addEventListener(
    'pointerdown',
    (event) => {
      const press = pressOf(event);
      if (first && isSoonAfter(first, press) && isElsewhere(press)) event.stopImmediatePropagation();
    },
    true,
  );
  window.addEventListener(
    'mousedown',
    (event) => {
      const press = pressOf(event);
      refused = event.detail > 1 && isElsewhere(press);
      if (refused) refuse(event);
      // A third click is meant for what it falls on.
      first = press;
    },
    true,
  );
  for (const type of ['mouseup', 'click', 'dblclick', 'auxclick'] as const)
    window.addEventListener(
      type,
      (event) => {
        // A click without a press comes from a key.
        if (refused && event.detail > 0) refuse(event);
      },
      true,
    );
}

function isSoonAfter(first: Press, { x, y, time }: Press): boolean {
  const isNear = Math.hypot(x - first.x, y - first.y) <= DOUBLE_CLICK_PX;
  return isNear && time - first.time <= DOUBLE_CLICK_MS;
}
