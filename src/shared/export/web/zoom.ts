/** Enlarges a screenshot that is clicked, until the next click. */
export const ZOOM_ON_CLICK = `
addEventListener('click', (event) => {
  const open = document.querySelector('.zoom');
  if (open) return open.remove();
  const picture = event.target.closest('.shot img');
  if (!picture) return;
  const overlay = document.createElement('div');
  overlay.className = 'zoom';
  const copy = new Image();
  copy.src = picture.src;
  copy.alt = picture.alt;
  overlay.append(copy);
  document.body.append(overlay);
});
`;

/** The same, closed by Escape too. */
export const ZOOM_SCRIPT = `${ZOOM_ON_CLICK}addEventListener('keydown', (event) => {
  if (event.key === 'Escape') document.querySelector('.zoom')?.remove();
});
`;

/** Names the script in the page's policy, which lets no other run. */
export const ZOOM_SCRIPT_HASH = 'sha256-4HIsaYVB9mKhsRaqew6pOgf3K4kNH+tJP/6oRGfUJFA=';
