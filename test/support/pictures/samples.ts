import type { Annotation, ShapeStyle, TextStyle } from '@shared/annotations';
import { testStep } from '@shared/export/testGuide';
import type { Step } from '@shared/records';
import type { Browser, Page } from 'playwright-core';
import sampleScreen from './sampleScreen.html?raw';

/** A program as people take screenshots of it: a table of customers. */
export async function openSampleProgram(browser: Browser, width: number, height: number): Promise<Page> {
  const page = await browser.newPage({ viewport: { width, height } });
  await page.setContent(sampleScreen);
  return page;
}

export async function takeSampleScreen(browser: Browser): Promise<Uint8Array> {
  const page = await openSampleProgram(browser, 1280, 720);
  const png = await page.screenshot();
  await page.close();
  return png;
}

export const sampleStep = (fields: Partial<Step> = {}): Step =>
  testStep({ id: 'step', title: 'Open the customer', imagePath: 'screen.png', ...fields });

const red: ShapeStyle = {
  stroke: '#ef4444',
  fill: 'none',
  strokeWidth: 4,
  opacity: 1,
  dashed: false,
  shadow: true,
};
const plain: TextStyle = {
  fontSize: 22,
  bold: false,
  italic: false,
  color: '#0f172a',
  background: 'none',
  outline: 'none',
  align: 'left',
};

/** Every kind of mark at least once, on the sample screen. */
export const sampleMarks: Annotation[] = [
  { kind: 'spotlight', id: 'spotlight', x: 248, y: 76, width: 1016, height: 636, radius: 12, dim: 0.35 },
  { kind: 'blur', id: 'blur', x: 620, y: 204, width: 218, height: 32, reason: 'email' },
  { kind: 'blur', id: 'pixelate', x: 620, y: 256, width: 218, height: 32, reason: 'email', mode: 'pixelate' },
  { kind: 'blur', id: 'solid', x: 620, y: 308, width: 218, height: 32, reason: 'manual', mode: 'solid' },
  {
    kind: 'click-marker',
    id: 'circle',
    x: 1168,
    y: 111,
    shape: 'circle',
    size: 44,
    fill: 'rgba(255, 196, 0, 0.35)',
    stroke: '#f59e0b',
  },
  {
    kind: 'click-marker',
    id: 'outline',
    x: 12,
    y: 124,
    shape: 'outline',
    size: 36,
    width: 208,
    height: 48,
    fill: 'transparent',
    stroke: '#f59e0b',
  },
  { kind: 'cursor', id: 'hand', x: 1168, y: 111, cursor: 'windows-hand' },
  { kind: 'cursor', id: 'pointer', x: 130, y: 152, cursor: 'mac-pointer' },
  { kind: 'rect', id: 'rect', x: 264, y: 403, width: 984, height: 50, radius: 6, style: red },
  {
    kind: 'ellipse',
    id: 'ellipse',
    x: 1118,
    y: 299,
    width: 108,
    height: 50,
    style: { ...red, line: 'dashed', stroke: '#2563eb' },
  },
  {
    kind: 'arrow',
    id: 'arrow',
    x1: 960,
    y1: 196,
    x2: 1082,
    y2: 130,
    heads: 'end',
    variant: 'classic',
    style: red,
  },
  {
    kind: 'arrow',
    id: 'curved',
    x1: 700,
    y1: 540,
    x2: 560,
    y2: 460,
    heads: 'end',
    variant: 'curved',
    bend: -0.25,
    style: { ...red, stroke: '#16a34a' },
  },
  {
    kind: 'arrow',
    id: 'tapered',
    x1: 1000,
    y1: 388,
    x2: 1112,
    y2: 338,
    heads: 'end',
    variant: 'tapered',
    style: { ...red, strokeWidth: 6, stroke: '#2563eb' },
  },
  {
    kind: 'arrow',
    id: 'line',
    x1: 282,
    y1: 548,
    x2: 386,
    y2: 548,
    heads: 'none',
    variant: 'classic',
    style: { ...red, line: 'dotted', stroke: '#9333ea' },
  },
  {
    kind: 'pen',
    id: 'pen',
    points: [280, 497, 300, 493, 320, 498, 342, 493, 364, 498, 388, 494],
    style: { ...red, stroke: '#db2777' },
  },
  {
    kind: 'text',
    id: 'text',
    x: 624,
    y: 8,
    width: 320,
    height: 49,
    text: 'Find any customer here',
    textStyle: { ...plain, bold: true, color: '#b91c1c', outline: '#ffffff' },
  },
  {
    kind: 'callout',
    id: 'callout',
    x: 700,
    y: 500,
    width: 280,
    height: 78,
    tailX: 660,
    tailY: 444,
    text: 'Double-click a row to open the customer',
    textStyle: plain,
    style: { ...red, stroke: '#16a34a', fill: '#f0fdf4', strokeWidth: 3 },
  },
  {
    kind: 'badge',
    id: 'one',
    x: 264,
    y: 403,
    size: 34,
    value: 1,
    shape: 'circle',
    color: '#ef4444',
    textColor: '#ffffff',
  },
  {
    kind: 'badge',
    id: 'twelve',
    x: 952,
    y: 200,
    size: 34,
    value: 12,
    shape: 'square',
    color: '#2563eb',
    textColor: '#ffffff',
  },
  { kind: 'highlight', id: 'highlight', x: 276, y: 362, width: 132, height: 28, color: '#fde047' },
  {
    kind: 'magnify',
    id: 'magnify',
    x: 1040,
    y: 490,
    width: 190,
    height: 190,
    source: { x: 1008, y: 286, width: 76, height: 76 },
    border: '#2563eb',
  },
  { kind: 'stamp', id: 'check', x: 880, y: 650, size: 40, icon: 'check', color: '#16a34a' },
  {
    kind: 'stamp',
    id: 'glyph',
    x: 932,
    y: 650,
    size: 40,
    icon: 'info',
    color: '#2563eb',
    glyph: 'TriangleAlert',
  },
  {
    kind: 'stamp',
    id: 'plain',
    x: 984,
    y: 650,
    size: 40,
    icon: 'info',
    color: '#ef4444',
    glyph: 'MousePointerClick',
    plain: true,
  },
  { kind: 'keys', id: 'keys', x: 268, y: 640, keys: ['Ctrl', 'Shift', 'N'], size: 40, dark: false },
  { kind: 'keys', id: 'dark-keys', x: 500, y: 640, keys: ['Enter'], size: 40, dark: true },
  { kind: 'image', id: 'image', x: 20, y: 560, width: 190, height: 120, file: 'logo #1.png' },
];
