import type { ImageRect } from '@shared/geometry';

/** A made-up page of a made-up web application. */
export interface SampleScreen {
  title: string;
  rows: string[];
  /** A sensitive value, shown below the rows. */
  secret?: string;
  button: ImageRect & { label: string };
}

const WIDTH = 1280;
const HEIGHT = 760;
const TOP_BAR = 56;
const MENU = ['Dashboard', 'Projects', 'Team', 'Billing', 'Settings'];
const ROW = 40;

const INK = '#0f172a';
const SLATE = '#475569';
const BLUE = '#2563eb';

/** Answers the picture as PNG. */
export async function drawSampleScreen({ title, rows, secret, button }: SampleScreen): Promise<Uint8Array> {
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

  box('#e2e8f0', 0, TOP_BAR, 220, HEIGHT - TOP_BAR);
  MENU.forEach((item, place) => {
    write(item, 28, 104 + place * 44, 16, SLATE);
  });

  box('#ffffff', 256, 88, 988, 636);
  write(title, 288, 140, 28, INK, 600);
  [...rows, secret].forEach((row, place) => {
    if (row) write(row, 288, 200 + place * ROW, 18, row === secret ? INK : SLATE);
  });

  box(BLUE, button.x, button.y, button.width, button.height, 8);
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  write(button.label, button.x + button.width / 2, button.y + button.height / 2, 17, '#ffffff', 600);

  const png = await canvas.convertToBlob({ type: 'image/png' });
  return new Uint8Array(await png.arrayBuffer());
}
