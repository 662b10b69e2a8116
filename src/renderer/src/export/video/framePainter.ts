import type { ExportDocument } from '@shared/export/document';
import type { ExportOptions } from '@shared/export/options';
import type { PictureLookup } from '@shared/export/picture';
import { type Scene, sceneAt } from '@shared/export/video/scenes';
import type { Size } from '@shared/geometry';
import { type Cover, drawEndCard, drawTextCard, drawTitleCard } from './cards';
import { openStepScene, type Stage } from './stepScene';
import { Surface } from './surface';

interface Film {
  doc: ExportDocument;
  options: ExportOptions;
  image: PictureLookup;
  cover: Cover;
  scenes: Scene[];
}

const STILL: Stage = { draw: () => false, close() {} };

/** Paints a video's frames in order. Only the scene that plays and the next hold a decoded picture. */
export class FramePainter {
  /** Scenes take these two by turns. */
  private readonly surfaces: [Surface, Surface];
  private readonly blend: Surface;
  private readonly stages = new Map<Scene, { stage: Stage; surface: Surface }>();
  private shown: Surface | null = null;

  constructor(
    size: Size,
    private readonly film: Film,
  ) {
    this.surfaces = [new Surface(size, film.options), new Surface(size, film.options)];
    this.blend = new Surface(size, film.options);
  }

  /** The frame at `t` seconds, or null when it equals the one before. */
  async paint(t: number): Promise<OffscreenCanvas | null> {
    const { scene, local, next } = sceneAt(this.film.scenes, t);
    for (const [played, { stage }] of this.stages) {
      if (played.start >= scene.start) continue;
      stage.close();
      this.stages.delete(played);
    }
    const { stage, surface } = await this.stageOf(scene);
    const changed = stage.draw(local) || surface !== this.shown;
    this.shown = next ? this.blend : surface;
    if (!next) return changed ? surface.canvas : null;

    const coming = await this.stageOf(next.scene);
    coming.stage.draw(0);
    const { context, canvas } = this.blend;
    context.globalAlpha = 1;
    context.drawImage(surface.canvas, 0, 0);
    context.globalAlpha = next.opacity;
    context.drawImage(coming.surface.canvas, 0, 0);
    return canvas;
  }

  close(): void {
    for (const { stage } of this.stages.values()) stage.close();
    for (const surface of [...this.surfaces, this.blend]) surface.release();
  }

  private async stageOf(scene: Scene) {
    let found = this.stages.get(scene);
    if (!found) {
      const surface = this.surfaces[this.film.scenes.indexOf(scene) % 2]!;
      found = { surface, stage: await this.open(scene, surface) };
      this.stages.set(scene, found);
    }
    return found;
  }

  private async open({ kind, stepId, duration }: Scene, surface: Surface): Promise<Stage> {
    const { doc, options, image, cover } = this.film;
    const step = doc.steps.find(({ id }) => id === stepId);
    const file = step?.image && image(step.image);
    if (step && file) return openStepScene(surface, step, file, duration, options);
    if (step) drawTextCard(surface, step);
    else if (kind === 'title') drawTitleCard(surface, cover);
    else drawEndCard(surface, doc.title);
    return STILL;
  }
}
