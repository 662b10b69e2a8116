import type { ImageRect } from '@shared/geometry';

/** A made-up page of a made-up web application. */
export interface SampleScreen {
  title: string;
  /** The entry of the side menu that it belongs to. */
  section: string;
  rows: string[];
  /** A sensitive value, shown below the rows. */
  secret?: string;
  /** Names of projects, each on a card. */
  projects?: string[];
  button: ImageRect & { label: string };
}

const WIDTH = 1280;
const HEIGHT = 760;
const TOP_BAR = 56;
const MENU = ['Dashboard', 'Projects', 'Team', 'Billing', 'Settings'];
const ROW = 40;
const CARD = { width: 290, height: 112, gap: 26 };

const INK = '#0f172a';
const SLATE = '#475569';
const LINE = '#e2e8f0';
const BLUE = '#2563eb';

/** Answers the picture as PNG. */
export async function drawSampleScreen({
  title,
  section,
  rows,
  secret,
  projects = [],
  button,
}: SampleScreen): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(WIDTH, HEIGHT);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('No canvas to draw on');

  const box = (color: string, x: number, y: number, width: number, height: number, radius = 0) => {
    context.fillStyle = color;
    context.beginPath();
    context.roundRect(x, y, width, height, radius);
    context.fill();
  };
  const write = (text: string, x: number, y: number, size: number, color: string, weight = 400) => {
    context.font = `${weight} ${size}px "Segoe UI", "Inter Variable", sans-serif`;
    context.fillStyle = color;
    context.fillText(text, x, y);
  };

  box('#f1f5f9', 0, 0, WIDTH, HEIGHT);
  box('#1e293b', 0, 0, WIDTH, TOP_BAR);
  write('Acme Workspace', 24, 35, 20, '#ffffff', 600);
  box('#334155', 924, 12, 260, 32, 16);
  write('Search', 944, 33, 14, '#cbd5e1');
  box('#94a3b8', 1212, 12, 32, 32, 16);
  write('TO', 1218, 33, 14, INK, 600);

  box(LINE, 0, TOP_BAR, 220, HEIGHT - TOP_BAR);
  MENU.forEach((item, place) => {
    const y = 104 + place * 44;
    if (item === section) box('#ffffff', 12, y - 24, 196, 36, 8);
    write(item, 28, y, 16, SLATE);
  });

  box('#ffffff', 256, 88, 988, 636);
  write(title, 288, 140, 28, INK, 600);
  [...rows, secret].forEach((row, place) => {
    if (!row) return;
    const y = 200 + place * ROW;
    write(row, 288, y, 18, row === secret ? INK : SLATE);
    box(LINE, 288, y + 14, 922, 1);
  });
  projects.forEach((project, place) => {
    const x = 288 + place * (CARD.width + CARD.gap);
    box(LINE, x, 292, CARD.width, CARD.height, 8);
    box('#ffffff', x + 1, 293, CARD.width - 2, CARD.height - 2, 7);
    write(project, x + 20, 332, 17, INK, 600);
    box(LINE, x + 20, 364, CARD.width - 40, 8, 4);
    box(BLUE, x + 20, 364, (CARD.width - 40) * (0.8 - place * 0.25), 8, 4);
  });

  box(BLUE, button.x, button.y, button.width, button.height, 8);
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  write(button.label, button.x + button.width / 2, button.y + button.height / 2, 17, '#ffffff', 600);

  const png = await canvas.convertToBlob({ type: 'image/png' });
  return new Uint8Array(await png.arrayBuffer());
}
