/** What would break the line of a table's row. */
const BLOCKS = 'p, div, br, hr, ul, ol, li, dl, dt, dd, blockquote, pre, h1, h2, h3, h4, h5, h6';

/** Office programs copy them along with the text that they are about. */
const COMMENTS = '.MsoCommentReference, [style*="mso-element:comment-list"]';

const hides = ({ style }: { style: CSSStyleDeclaration }) => style.display === 'none';

/** The editor ignores styles, and would show what they hide. */
function hiddenIn({ body, styleSheets }: Document): Element[] {
  const rules = [...styleSheets].flatMap(({ cssRules }) => [...cssRules]);
  const hiding = rules.filter((rule) => rule instanceof CSSStyleRule).filter(hides);
  const selectors = [COMMENTS, ...hiding.map(({ selectorText }) => selectorText)];
  return [
    ...body.querySelectorAll(selectors.join()),
    ...[...body.querySelectorAll<HTMLElement>('[style]')].filter(hides),
  ];
}

/**
 * Leaves out what was hidden, and turns what a description cannot hold into what comes closest, where the editor would
 * run the texts together or lose their weight. It gets the clipboard's HTML, which may come from any program.
 */
export function adaptPasted(html: string): string {
  const pasted = new DOMParser().parseFromString(html, 'text/html');
  const { body } = pasted;
  const hidden = hiddenIn(pasted);
  if (hidden.length === 0 && !body.querySelector(`table, h1, h2, h3, h4, h5, h6, ${OFFICE_ITEM}`))
    return html;
  for (const element of hidden) element.remove();
  // Inner tables first: they are text in the cell around them.
  for (const table of [...body.querySelectorAll('table')].reverse()) table.replaceWith(...tableTexts(table));
  for (const heading of body.querySelectorAll('h1, h2, h3, h4, h5, h6')) {
    const strong = element('strong', heading.childNodes);
    heading.replaceWith(element('p', [strong]));
  }
  listOfficeItems(body);
  return body.innerHTML;
}

function element(tag: string, content: Iterable<Node | string> = []): HTMLElement {
  const made = document.createElement(tag);
  made.append(...content);
  return made;
}

/** The caption, then each row. */
function tableTexts(table: HTMLTableElement): HTMLElement[] {
  for (const unseen of table.querySelectorAll('style, script')) unseen.remove();
  const rows = [...table.rows].map((row) => [...row.cells].filter((cell) => cell.textContent?.trim()));
  return (table.caption ? [[table.caption], ...rows] : rows).map(rowText);
}

/** Cells side by side make one line. One alone only lays out what it holds, as in mails: that stays as it is. */
function rowText(cells: HTMLElement[]): HTMLElement {
  if (cells.length === 1) return element('div', cells[0]!.childNodes);
  for (const block of cells.flatMap((cell) => [...cell.querySelectorAll(BLOCKS)])) {
    block.replaceWith(' ', ...block.childNodes, ' ');
  }
  return element(
    'p',
    cells.flatMap((cell, place) => (place > 0 ? [' | ', ...cell.childNodes] : [...cell.childNodes])),
  );
}

/** Office programs write list items as paragraphs that begin with the bullet or number. */
const OFFICE_ITEM = 'p[style*="mso-list:"]';

function listOfficeItems(body: HTMLElement): void {
  /** The lists around the next item, from the outermost. */
  let lists: HTMLElement[] = [];
  for (const item of body.querySelectorAll(OFFICE_ITEM)) {
    const sign = item.querySelector('[style*="mso-list:Ignore"]');
    const level = Number(/mso-list:[^;]*level(\d)/.exec(item.getAttribute('style')!)?.[1]);
    if (!sign || !level) continue;
    const tag = /^\s*\w+[.)]/.test(sign.textContent ?? '') ? 'ol' : 'ul';
    sign.remove();
    if (item.previousElementSibling !== lists[0]) lists = [];
    lists = lists.slice(0, level);
    if (lists.length === level && lists.at(-1)!.localName !== tag) lists.pop();
    if (lists.length < level) {
      const list = element(tag);
      const parent = lists.at(-1)?.lastElementChild;
      if (parent) parent.append(list);
      else item.before(list);
      lists.push(list);
    }
    lists.at(-1)!.append(element('li', item.childNodes));
    item.remove();
  }
}
