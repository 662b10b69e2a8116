import { growRect } from '@shared/rects';
import type { PhysicalRect } from '../../types';
import { intersect } from '../rects';

export interface GreyPicture {
  /** One byte a pixel. */
  grey: Buffer;
  width: number;
  height: number;
}

/** Less contrast is that of the shades of rows and panels. */
const FAINTEST = 48;
/** By how much the pixels of one colour may differ. */
const SAME_COLOR = 32;
/** The share of a shape that has to be lost. */
const LOST = 0.02;
const PALE = 128;
/** The widest gap between two letters, in heights. */
const GAP = 0.2;
/** The share of both sides that the next letters may cover. */
const COVERED = 0.8;

/** In pixels. */
const LOWEST = 12;
const HIGHEST = 200;
/** In heights. */
const WIDEST = 1.8;
/** The shares of its box that a letter fills. Borders fill less, and buttons and cells more, even with text in them. */
const FILLED = { least: 0.15, most: 0.74, mostOfWide: 0.66 };
/** In heights. A narrow letter may fill its box. */
const NARROW = 0.5;

interface Shape extends PhysicalRect {
  pixels: number;
}

function isLetter({ width, height, pixels }: Shape): boolean {
  if (height < LOWEST || height > HIGHEST || width > WIDEST * height) return false;
  const share = pixels / (width * height);
  const most = width > height ? FILLED.mostOfWide : width < NARROW * height ? 1 : FILLED.most;
  return share >= FILLED.least && share <= most;
}

/** Whether the background is the same in the whole box, and shows at its sides. Ink of its colour is print on a bar. */
function isOnPaper(
  { grey, width: row }: GreyPicture,
  paper: Buffer,
  ink: Buffer,
  box: PhysicalRect,
): boolean {
  let [darkest, palest, covered] = [255, 0, 0];
  for (let y = box.y; y < box.y + box.height; y++) {
    const left = y * row + box.x;
    const right = left + box.width - 1;
    for (let at = left; at <= right; at++) {
      darkest = Math.min(darkest, paper[at]!);
      palest = Math.max(palest, paper[at]!);
    }
    for (const at of [left, right])
      if (ink[at]! < PALE || Math.abs(grey[at]! - paper[at]!) >= FAINTEST) covered++;
  }
  return palest - darkest < SAME_COLOR && covered < COVERED * 2 * box.height;
}

/** The boxes of the letters on a background that are partly lost in what was taken for the picture's ink. */
export function lostLetters(picture: GreyPicture, paper: Buffer, ink: Buffer): PhysicalRect[] {
  const { grey, width, height } = picture;
  // 1 until a pixel's shape has been followed. The picture's edge is left out, so no step leads beyond it.
  const open = new Uint8Array(grey.length);
  for (let y = 1; y < height - 1; y++) {
    for (let at = y * width + 1; at < (y + 1) * width - 1; at++)
      open[at] = Number(Math.abs(grey[at]! - paper[at]!) >= FAINTEST);
  }
  const steps = [-1, 1, -width, width];
  const letters: PhysicalRect[] = [];
  const shape: number[] = [];
  for (let start = open.indexOf(1); start >= 0; start = open.indexOf(1, start)) {
    const color = grey[start]!;
    let [left, right, top, bottom, lost] = [width, 0, height, 0, 0];
    shape.length = 0;
    shape.push(start);
    open[start] = 0;
    for (let next = 0; next < shape.length; next++) {
      const at = shape[next]!;
      const y = Math.floor(at / width);
      const x = at - y * width;
      left = Math.min(left, x);
      right = Math.max(right, x);
      top = Math.min(top, y);
      bottom = Math.max(bottom, y);
      if (ink[at]! >= PALE) lost++;
      for (const step of steps) {
        if (open[at + step] === 0 || Math.abs(grey[at + step]! - color) > SAME_COLOR) continue;
        open[at + step] = 0;
        shape.push(at + step);
      }
    }
    const box = { x: left, y: top, width: right - left + 1, height: bottom - top + 1 };
    if (lost <= LOST * shape.length || !isLetter({ ...box, pixels: shape.length })) continue;
    // Between thick strokes the background is lost too, but the last letter on a button may stand close to its edge.
    const place = [Math.ceil(box.height * GAP), 1]
      .map((room) => intersect(growRect(box, room), { x: 0, y: 0, width, height })!)
      .find((around) => isOnPaper(picture, paper, ink, around));
    if (place) letters.push(place);
  }
  return letters;
}
