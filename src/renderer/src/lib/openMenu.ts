let closed = Promise.resolve();

/** Resolves once no menu is open: a list that changes under one would put another entry under the pointer. */
export const menuClosed = () => closed;

/** Answers what to call when the menu closes. */
export function noteOpenMenu(): () => void {
  let close = () => {};
  const own = new Promise<void>((resolve) => {
    close = resolve;
  });
  closed = Promise.all([closed, own]).then(() => {});
  return close;
}
