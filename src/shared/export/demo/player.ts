/** Runs in the exported page. Position -1 is the start card, `n` the end card. */
export const PLAYER_SCRIPT = `
(() => {
  const byId = (id) => document.getElementById(id);
  const data = JSON.parse(byId('data').textContent);
  const stage = byId('stage');
  const n = data.steps.length;
  const clamp = (value, low, high) => Math.max(low, Math.min(high, value));
  let at = -1;
  let trail = [];
  let layout = null;

  function go(to) {
    to = clamp(to, -1, n);
    if (to !== at) trail.push(at);
    if (to === -1) trail = [];
    at = to;
    draw();
  }
  function back() {
    at = trail.length ? trail.pop() : Math.max(-1, at - 1);
    draw();
  }
  const next = () => go(at + 1);
  const restart = () => go(-1);

  // Strings become text nodes; only sanitised rich text goes in as HTML.
  function el(tag, className, ...children) {
    const node = document.createElement(tag);
    if (className) node.className = className;
    node.append(...children.filter(Boolean));
    return node;
  }
  const rich = (html) => Object.assign(el('div', 'body'), { innerHTML: html });
  const button = (label, onclick, className) => Object.assign(el('button', className, label), { onclick });
  const nextButton = () => button(at === n - 1 ? 'Finish' : 'Next', next, 'primary');
  const card = (content, ...buttons) =>
    Object.assign(el('div', 'card', ...content, el('div', 'actions', ...buttons)), { tabIndex: -1 });

  function stepContent({ number, title, body, choices }) {
    const head = el('h2', '', data.numbering && number && el('span', 'num', number), title && el('span', '', title));
    return [
      Object.assign(head, { dir: 'auto' }),
      rich(body),
      choices.length && el('div', 'choices', ...choices.map(({ label, to }) => button(label, () => go(to)))),
    ];
  }

  function cardView() {
    if (at < 0) {
      const line = n + (n === 1 ? ' step' : ' steps') + ' · click the highlighted spot (or press →) to continue.';
      return card([el('h1', '', data.title), rich(data.intro), el('p', 'muted', line)], button('Start', next, 'primary'));
    }
    if (at < n) return card(stepContent(data.steps[at]), nextButton(), button('Back', back));
    const line = el('p', '', 'You finished ', el('strong', '', el('bdi', '', data.title)), '.');
    return card([el('h1', '', 'All done!'), line], button('Start over', restart, 'primary'), button('Back', back));
  }

  function hotspotView({ x, y, width, height }) {
    const hot = Object.assign(el('div', 'hot'), { tabIndex: 0, onclick: next });
    hot.setAttribute('role', 'button');
    hot.setAttribute('aria-label', 'Next step');
    hot.onkeydown = (event) => {
      if (event.key !== 'Enter') return;
      // The key would otherwise also press the button that the next view focuses.
      event.preventDefault();
      next();
    };
    for (const [side, share] of Object.entries({ left: x, top: y, width, height })) hot.style[side] = share * 100 + '%';
    return hot;
  }

  function pictureView(step) {
    const { image, hotspot } = step;
    const picture = Object.assign(el('img'), { src: image.src, alt: image.alt || step.title, draggable: false });
    const frame = el('div', 'frame', picture, hotspot && hotspotView(hotspot));
    const hint = el('span', 'hint', hotspot && 'Click the highlighted area');
    const tip = el('div', 'tip', ...stepContent(step), el('div', 'row', hint, button('Back', back), nextButton()));
    picture.onclick = () => {
      if (!hotspot) return;
      tip.classList.remove('nudge');
      // A reflow in between restarts the animation.
      void tip.offsetWidth;
      tip.classList.add('nudge');
    };
    picture.onload = layout = () => place(step, frame, tip);
    return [frame, tip];
  }

  function place({ image, hotspot }, frame, tip) {
    const W = stage.clientWidth, H = stage.clientHeight;
    const scale = clamp(Math.min((W - 48) / image.w, (H - 48) / image.h), 0, 1.5);
    const w = image.w * scale, h = image.h * scale;
    frame.style.width = w + 'px';
    frame.style.height = h + 'px';
    const tw = tip.offsetWidth, th = tip.offsetHeight;
    let left = (W - tw) / 2, top = (H + h) / 2 - 16 - th;
    if (hotspot) {
      const hx = (W - w) / 2 + hotspot.x * w, hy = (H - h) / 2 + hotspot.y * h;
      const hw = hotspot.width * w, hh = hotspot.height * h;
      left = hx + (hw - tw) / 2;
      if (hy + hh + 16 + th <= H - 8) top = hy + hh + 16;
      else if (hy - 16 - th >= 8) top = hy - 16 - th;
      else {
        top = hy + (hh - th) / 2;
        left = hx + hw + 16 + tw > W - 8 ? hx - 16 - tw : hx + hw + 16;
      }
    }
    tip.style.left = clamp(left, 8, W - tw - 8) + 'px';
    tip.style.top = clamp(top, 8, H - th - 8) + 'px';
  }

  function draw() {
    byId('fill').style.width = (n ? (clamp(at + 1, 0, n) / n) * 100 : 0) + '%';
    byId('count').textContent = at < 0 ? '' : at === n ? 'Done' : at + 1 + ' / ' + n;
    const step = data.steps[at];
    layout = null;
    stage.replaceChildren(...(step && step.image ? pictureView(step) : [cardView()]));
    if (layout) layout();
    else if (window.self !== window.top) return;
    // On the end card, a Space too many must not start over.
    const focused = at === n ? stage.firstChild : stage.querySelector('button.primary');
    focused.focus({ preventScroll: true });
  }

  const KEYS = { ArrowRight: next, ' ': next, PageDown: next, ArrowLeft: back, PageUp: back, Home: restart };
  addEventListener('keydown', (event) => {
    const action = KEYS[event.key];
    // Space presses a focused button.
    if (!action || (event.key === ' ' && event.target.closest('button'))) return;
    event.preventDefault();
    action();
  });
  stage.addEventListener('click', (event) => {
    const link = event.target.closest('a[href^="#"]');
    if (!link) return;
    event.preventDefault();
    const to = data.steps.findIndex(({ id }) => link.hash === '#step-' + id);
    if (to >= 0) go(to);
  });
  addEventListener('resize', () => layout && layout());
  byId('restart').onclick = restart;
  byId('title').textContent = data.title;
  draw();
})();
`;
