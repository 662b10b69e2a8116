import { ZOOM_ON_CLICK } from '../web/zoom';
import { searchSite } from './searchSite';

export const SITE_SCRIPT = 'assets/site.js';

const THEME_KEY = 'vl-theme';

/** Inline in the head, so that a page is never drawn in the wrong theme first. */
export const THEME_SCRIPT = `(() => {
  const html = document.documentElement;
  let theme;
  try { theme = localStorage.getItem('${THEME_KEY}'); } catch {}
  theme = theme || html.dataset.themeDefault;
  if (theme === 'dark' || (theme !== 'light' && matchMedia('(prefers-color-scheme: dark)').matches))
    html.dataset.theme = 'dark';
})();`;

const SEARCH_BOX = `
const root = document.body.dataset.root || '';
const index = window.VL_INDEX || [];
const field = document.querySelector('.search input');
const results = document.querySelector('.results');

function line(className, text) {
  return Object.assign(document.createElement('div'), { className, textContent: text });
}
function resultLink({ entry, step }) {
  const link = document.createElement('a');
  link.href = root + entry.u + (step ? '#' + step[1] : '');
  link.setAttribute('role', 'option');
  link.append(line('r-title', entry.t));
  if (step) link.append(line('r-step', step[0]));
  if (entry.c) link.append(line('r-cat', entry.c));
  return link;
}
function noMatch() {
  const none = line('r-none', 'No guides match \\u201c' + field.value + '\\u201d');
  none.setAttribute('role', 'option');
  none.setAttribute('aria-disabled', 'true');
  return none;
}
function search() {
  results.replaceChildren();
  results.hidden = !field.value.trim();
  if (results.hidden) return;
  const links = searchSite(index, field.value).map(resultLink);
  if (links.length === 0) return results.append(noMatch());
  links[0].classList.add('active');
  results.append(...links);
}
field.addEventListener('input', search);
field.addEventListener('keydown', (event) => {
  if (event.key === 'Escape') {
    results.hidden = true;
    field.blur();
  }
  const links = [...results.querySelectorAll('a')];
  if (links.length === 0) return;
  const at = Math.max(0, links.findIndex((link) => link.classList.contains('active')));
  if (event.key === 'Enter') links[at].click();
  if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
  event.preventDefault();
  const next = links[(at + (event.key === 'ArrowDown' ? 1 : links.length - 1)) % links.length];
  links[at].classList.remove('active');
  next.classList.add('active');
  next.scrollIntoView({ block: 'nearest' });
});
addEventListener('click', (event) => {
  // A result may lead to a step of the same page, which the list would cover.
  if (!event.target.closest('.search') || event.target.closest('a')) results.hidden = true;
});
document.querySelector('.big-search')?.addEventListener('input', ({ target }) => {
  field.value = target.value;
  search();
  field.focus();
  target.value = '';
});
addEventListener('keydown', (event) => {
  if (event.key !== '/' || document.activeElement?.matches('input, textarea')) return;
  event.preventDefault();
  field.focus();
});`;

const BUTTONS = `
document.querySelector('.theme').addEventListener('click', () => {
  const { dataset } = document.documentElement;
  if (dataset.theme === 'dark') delete dataset.theme;
  else dataset.theme = 'dark';
  try { localStorage.setItem('${THEME_KEY}', dataset.theme || 'light'); } catch {}
});
document.querySelector('.menu').addEventListener('click', ({ currentTarget }) => {
  currentTarget.setAttribute('aria-expanded', document.body.classList.toggle('nav-open'));
});
// A picture that was never scrolled to is not loaded yet, and would print as an empty frame.
const loadPictures = () => Promise.allSettled([...document.images].map((picture) => {
  picture.loading = 'eager';
  return picture.decode();
}));
addEventListener('beforeprint', loadPictures);
document.querySelector('.print')?.addEventListener('click', () => loadPictures().then(() => print()));`;

const PANELS = `
function reveal(panel, entry) {
  const [view, box] = [panel.getBoundingClientRect(), entry.getBoundingClientRect()];
  if (box.top < view.top || box.bottom > view.bottom)
    panel.scrollTop += box.top - view.top - (view.height - box.height) / 2;
}
const current = document.querySelector('.tree [aria-current]');
if (current) reveal(document.querySelector('.side'), current);
const contents = [...document.querySelectorAll('.toc a')];
if (contents.length > 0 && 'IntersectionObserver' in window) {
  const observer = new IntersectionObserver((changes) => {
    for (const { isIntersecting, target } of changes)
      if (isIntersecting)
        for (const link of contents)
          if (link.classList.toggle('on', link.getAttribute('href') === '#' + target.id)) reveal(link.closest('.toc'), link);
  }, { rootMargin: '0px 0px -70% 0px' });
  for (const section of document.querySelectorAll('.step')) observer.observe(section);
}`;

/** The script of every page. The bundler renames `searchSite`, so it is given its name again here. */
export function siteScript(): string {
  return `(() => {\nconst searchSite = ${searchSite};\n${SEARCH_BOX}\n${BUTTONS}\n${ZOOM_ON_CLICK}${PANELS}\n})();\n`;
}
