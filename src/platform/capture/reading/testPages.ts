import { type Browser, chromium } from 'playwright-core';

export interface ShownValue {
  kind: string;
  text: string;
  x: number;
  y: number;
  width: number;
  height: number;
}

const PEOPLE = [
  ['Olivia Fischer', '+49 151 2345 6789', 'olivia_fischer@uni-graz.at', '4539 1488 0343 6467'],
  ['Emre Aksoy', '(555) 123-4567', 'emre.aksoy@acme.co.uk', '5555 5555 5555 4444'],
  ['Philippa Keller', '415-555-0132', 'p.keller@northwind.com', '4012-8888-8888-1881'],
  ['Riiaen Peiffer', '+44 20 7946 0958', 'peiffer88@posteo.de', '5105 1051 0510 5100'],
  ['Pablo Silva', '+1-212-555-0187', 'pablo+news@lumen-labs.io', '4111 1111 1111 1111'],
  ['Ingrid Lindqvist', '+47 912 34 567', 'lindqvist@fairwind.io', '3782 822463 10005'],
  ['Иван Петров', '212-555-0143', 'i.petrov@quill.io', '6011 1111 1111 1117'],
  ['Chloe Okafor', '+49 30 9018 2043', 'okafor-chloe@hillside.org', '6011 0009 9013 9424'],
] as const;

type Person = (typeof PEOPLE)[number];

const KINDS = ['name', 'phone', 'email', 'card'] as const;
const valuesOf = (person: Person) =>
  KINDS.map((kind, at) => `<span data-kind="${kind}">${person[at]}</span>`);
const each = (show: (values: string[], at: number) => string) =>
  PEOPLE.map((person, at) => show(valuesOf(person), at)).join('');

const table = `<table>${each((values) => `<tr><td>${values.join('<td>')}`)}</table>`;
const CELLS = 'table { border-collapse: collapse } td { border: 1px solid #ccc; padding: 5px 8px }';

/** A picture in which every pixel differs from those around it, as in a photograph. */
const PHOTOGRAPH = `<svg xmlns="http://www.w3.org/2000/svg" width="960" height="600"><filter id="f">
  <feTurbulence baseFrequency="0.05" numOctaves="6"/><feColorMatrix values="1 0 0 0 0 0 1 0 0 0 0 0 1 0 0 0 0 0 0 1"/>
  </filter><rect width="960" height="600" filter="url(#f)"/></svg>`;

/** Pages as people have them on their screens, by kind: styles and content. */
const PAGES: Record<string, [style: string, body: string]> = {
  table: [`${CELLS} body { font: 14px sans-serif }`, table],
  'dense table': [`${CELLS} body { font: 12px sans-serif } td { padding: 1px 5px }`, table],
  dark: [
    `${CELLS} body { font: 14px sans-serif; background: #0f172a; color: #cbd5e1 } td { border-color: #334155 }`,
    table,
  ],
  cards: [
    `body { font: 15px sans-serif; background: #eef2f7; columns: 3 }
    p { break-inside: avoid; background: #fff; border-radius: 10px; box-shadow: 0 1px 4px #0002; margin: 0 0 12px; padding: 12px }`,
    each((values) => `<p>${values.join('<br>')}</p>`),
  ],
  bold: [
    'body { font: bold 17px sans-serif; columns: 2 } p { margin: 6px 0 } p:nth-child(3n) { font-size: 34px }',
    each(
      ([name, phone, email, card], at) =>
        `<p>${at % 2 ? email : phone}</p><p>${name}</p><p>${at % 2 ? card : email}</p>`,
    ),
  ],
  links: [
    'body { font: 15px sans-serif }',
    each(([name, , email]) => `<p>${name}: <a href="#">${email}</a></p>`),
  ],
  selections: [
    'body { font: 15px sans-serif } p { margin: 14px 0 } p span { background: #308cc6; color: #fff; line-height: 1 }',
    each((values, at) => `<p>${values[at % 4]}</p><p>${values[(at + 1) % 4]}</p>`),
  ],
  'selected cells': [
    `${CELLS} body { font: 13px sans-serif } td { height: 16px; padding: 0 4px } .selected { outline: 2px solid #1a73e8; outline-offset: -2px }`,
    `<table>${each((values, row) => `<tr>${values.map((value, at) => `<td${row % 4 === at ? ' class="selected"' : ''}>${value}`).join('')}`)}</table>`,
  ],
  'window before a photograph': [
    `${CELLS} body { font: 14px sans-serif; background: url('data:image/svg+xml,${encodeURIComponent(PHOTOGRAPH)}') }
    table { position: absolute; left: 110px; top: 130px; background: #fff; box-shadow: 0 8px 30px #0008 }`,
    table,
  ],
};

/** Calls back with a picture of each page and the values that show in it. */
export async function eachPage(
  look: (page: string, picture: Buffer, values: ShownValue[]) => Promise<void>,
): Promise<void> {
  const browser: Browser = await chromium.launch({
    executablePath: '/usr/bin/chromium',
    args: ['--no-sandbox'],
  });
  try {
    const page = await browser.newPage({ viewport: { width: 960, height: 600 } });
    for (const [name, [style, body]] of Object.entries(PAGES)) {
      await page.setContent(`<!doctype html><meta charset="utf-8"><style>${style}</style>${body}`);
      const values = await page.locator('[data-kind]').evaluateAll((shown) =>
        shown.map((one) => {
          const { x, y, width, height } = one.getBoundingClientRect();
          return { kind: one.getAttribute('data-kind')!, text: one.textContent!, x, y, width, height };
        }),
      );
      await look(name, await page.screenshot(), values);
    }
  } finally {
    await browser.close();
  }
}
