import type { ExportStep, Hotspot } from '@shared/export/document';
import type { ExportOptions } from '@shared/export/options';
import type { Picture } from '@shared/export/picture';
import { num } from '@shared/export/safeValues';
import { cameraAt } from '@shared/export/video/camera';
import { motionOf } from '@shared/export/video/motion';
import { type Ring, ringAt, ringDelay } from '@shared/export/video/ring';
import type { Rect } from '@shared/geometry';
import { drawCaption } from './caption';
import { frameOf } from './cards';
import { decodePicture, INK, type Surface } from './surface';

/** A scene that owns a surface while it plays. */
export interface Stage {
  /** Brings the surface to `local` seconds into the scene; false when that changed nothing. */
  draw(local: number): boolean;
  close(): void;
}

/** A picture that is never drawn larger than this share of its size is shrunk once. */
const SHRINK_BELOW = 0.85;

/** Draws only what changes: the caption once, the screenshot while the camera moves, else the ring. */
export async function openStepScene(
  surface: Surface,
  step: ExportStep,
  file: Picture,
  duration: number,
  { video, numbering }: ExportOptions,
): Promise<Stage> {
  const { W, H, u } = frameOf(surface);
  const { context } = surface;
  const { hotspot } = step;
  const motion = motionOf(video);
  const A = H - (video.captions ? drawCaption(surface, step, numbering) : 0);
  const area = { x: 0, y: 0, width: W, height: A };
  const [roomW, roomH] = [W - 72 * u, A - 72 * u];
  const fit = Math.min(roomW / file.width, roomH / file.height);
  const picture = await decodeAt(file, fit * (video.zoom && hotspot ? motion.amount : 1));
  context.save();
  context.beginPath();
  context.rect(0, 0, W, A);
  context.clip();

  let shown = '';
  let underRing: { pixels: ImageData; x: number; y: number } | null = null;
  return {
    draw(local) {
      const camera = cameraAt(
        local,
        duration,
        hotspot,
        video.zoom,
        file.width / file.height,
        roomW / roomH,
        motion,
      );
      const [width, height] = [file.width * fit * camera.zoom, file.height * fit * camera.zoom];
      const place = { x: edge(W, width, camera.cx), y: edge(A, height, camera.cy), width, height };
      const view = JSON.stringify(camera);
      const moved = view !== shown;
      shown = view;
      if (moved) {
        drawScreenshot(surface, area, picture, place, camera.moving);
        underRing = null;
      }
      const ring = ringAt(local - ringDelay(motion, video.zoom));
      if (!hotspot || ring.alpha <= 0) return moved;
      if (underRing) context.putImageData(underRing.pixels, underRing.x, underRing.y);
      else if (!camera.moving) {
        const { x, y, width, height } = around(hotspot, place, 28 * u);
        const [left, top] = [Math.floor(x), Math.floor(y)];
        underRing = { pixels: context.getImageData(left, top, width + 1, height + 1), x: left, y: top };
      }
      drawRing(surface, hotspot, place, ring);
      return true;
    },
    close() {
      context.restore();
      picture.close();
    },
  };
}

function decodeAt(file: Picture, scale: number): Promise<ImageBitmap> {
  if (scale >= SHRINK_BELOW) return decodePicture(file);
  const side = (pixels: number) => Math.max(1, Math.round(pixels * scale));
  return decodePicture(file, {
    resizeWidth: side(file.width),
    resizeHeight: side(file.height),
    resizeQuality: 'high',
  });
}

/** Where the picture starts on one axis; one larger than the area keeps covering it. */
function edge(area: number, drawn: number, centre: number): number {
  const start = area / 2 - centre * drawn;
  return drawn > area ? num(start, area - drawn, 0) : start;
}

function drawScreenshot(surface: Surface, area: Rect, picture: ImageBitmap, place: Rect, moving: boolean) {
  const { context } = surface;
  const { x, y, width, height } = place;
  surface.fill(INK, area);
  if (x > 0 || y > 0 || x + width < area.width || y + height < area.height) {
    // The shadow of a plain rectangle costs a fraction of a picture's.
    context.save();
    context.shadowColor = 'rgb(0 0 0 / 45%)';
    context.shadowBlur = 30 * frameOf(surface).u;
    context.fillRect(x, y, width, height);
    context.restore();
  }
  // Bilinear filtering is enough in motion, unless it would skip pixels.
  context.imageSmoothingQuality = moving && width >= picture.width / 2 ? 'low' : 'high';
  context.drawImage(picture, x, y, width, height);
}

/** The hotspot as drawn, with a margin. */
function around(hotspot: Hotspot, place: Rect, margin: number): Rect {
  return {
    x: place.x + hotspot.x * place.width - margin,
    y: place.y + hotspot.y * place.height - margin,
    width: hotspot.width * place.width + 2 * margin,
    height: hotspot.height * place.height + 2 * margin,
  };
}

function drawRing(surface: Surface, hotspot: Hotspot, place: Rect, { alpha, grow }: Ring): void {
  const { context } = surface;
  const { u } = frameOf(surface);
  const { x, y, width, height } = around(hotspot, place, (8 + 14 * grow) * u);
  context.globalAlpha = alpha;
  context.strokeStyle = surface.accent;
  context.lineWidth = 6 * u;
  context.beginPath();
  context.roundRect(x, y, width, height, 14 * u);
  context.stroke();
  context.globalAlpha = 1;
}
