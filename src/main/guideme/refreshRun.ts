import { randomUUID } from 'node:crypto';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type BlurMark, isBlur } from '@shared/annotations';
import { enabledKinds, type RedactPreferences } from '@shared/capture/preferences';
import type { PhysicalPoint, PhysicalRect, Size } from '@shared/geometry';
import type { GuideMeStep } from '@shared/guideme';
import type { Readings } from '@shared/guideme/refitBlurs';
import { droppedBlurs, isDrawnBlur, refitStep } from '@shared/guideme/refitStep';
import type { RefreshSession, RefreshShot } from '@shared/guideme/refresh';
import { refreshFrame } from '@shared/guideme/refreshFrame';
import { imageInfo } from '@shared/imageInfo';
import type { Step } from '@shared/records';
import { centerOf, covers, sameRect } from '@shared/rects';
import { missingBlurs } from '@shared/sensitive/missingBlurs';
import { pictureOf } from '@shared/stepPicture';
import { localRect } from '../capture/area';
import { withBlurs } from '../capture/blurs';
import type { StepRepo } from '../db/steps';
import type { VersionRepo } from '../db/versions';
import type { GuideFiles } from '../library/files';
import type { NativeModule, NativeWindow } from '../native';
import { findBlurs } from '../scan';
import { makeWorkFolder } from '../workFiles';
import { redactLike, toldBlurs } from './toldBlurs';

export interface RefreshUses {
  steps: StepRepo;
  files: GuideFiles;
  versions: VersionRepo;
  /** Queues a scan of the new screenshot, which has to make up for the automatic blurs that were dropped. */
  rescan: (stepId: string, dropped: BlurMark[]) => void;
  /** Throws when the capture module did not load. */
  native: () => NativeModule;
  redact: () => RedactPreferences;
}

/** What is known of a shot for its blurs. */
interface Findings {
  readings: Readings;
  automatic: BlurMark[];
}

const NOTHING: Findings = { readings: { before: { lines: [] }, now: { lines: [] } }, automatic: [] };

/** The screen at the moment of a shot. */
export interface Scene {
  monitor: PhysicalRect;
  click: PhysicalPoint | null;
  element: PhysicalRect | null;
  /** The window in which it happened; its program tells what is sensitive there. */
  window: NativeWindow | null;
  /** Where that showed passwords. */
  passwords?: PhysicalRect[];
  /** Writes the monitor's picture as a PNG file. */
  take: (path: string) => Promise<void>;
}

/** The new screenshots of one refresh, from the start of its walk until they are applied or discarded. */
export class RefreshRun {
  readonly session: RefreshSession<RefreshShot>;
  /** By the files of the shots. */
  private readonly findings = new Map<string, Findings>();
  private readonly searches: Promise<unknown>[] = [];
  /** The last anchored framing for each size of old screenshot. */
  private readonly frames = new Map<string, PhysicalRect>();
  private ended = false;

  constructor(
    guideId: string,
    private readonly uses: RefreshUses,
  ) {
    this.session = { guideId, shots: [], missed: [] };
  }

  get needsReview(): boolean {
    return this.session.shots.length > 0 || this.session.missed.length > 0;
  }

  hasShot(stepId: string): boolean {
    return this.session.shots.some((shot) => shot.stepId === stepId);
  }

  noteMiss({ id, number, title, target }: GuideMeStep): void {
    const { missed } = this.session;
    if (!target || this.hasShot(id) || missed.some((miss) => miss.stepId === id)) return;
    missed.push({ stepId: id, number, title, control: target.name });
  }

  /** Returns false, without calling `take`, when the step has no screenshot to retake any more. */
  async shoot({ id, number, title }: GuideMeStep, scene: Scene): Promise<boolean> {
    const step = this.uses.steps.get(id);
    if (!step?.imagePath) return false;
    const { files } = this.uses;
    const folder = await makeWorkFolder('refresh');
    const grabbed = join(folder, 'screen.png');
    const file = `${randomUUID()}.png`;
    try {
      const oldPath = files.pathFor(step.guideId, step.imagePath);
      const frame = this.frameFor(step, (await sizeOf(oldPath)) ?? scene.monitor, scene);
      // Asked at once, before the program answers the click.
      const redact = redactLike(step.annotations.filter(isBlur), this.uses.redact());
      const told = toldBlurs(this.uses.native, scene, frame, redact).catch((error) => {
        console.error('[guide me] A program did not tell what is sensitive', error);
        return [];
      });
      await scene.take(grabbed);
      files.ensureDir(step.guideId);
      const path = files.pathFor(step.guideId, file);
      await cut(grabbed, scene.monitor, frame, path);
      const search = this.search(step, path, redact, told, isAnchored(scene));
      this.searches.push(search.then((findings) => this.findings.set(file, findings)));
      this.keep({ stepId: id, number, title, file, ...seenIn(frame, scene) });
      return true;
    } catch (error) {
      files.removeFile(step.guideId, file);
      throw error;
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  }

  /** Finds out where the new screenshot shows what has to be hidden. The walk does not wait for it. */
  private async search(
    step: Step,
    path: string,
    redact: RedactPreferences,
    told: Promise<BlurMark[]>,
    anchored: boolean,
  ): Promise<Findings> {
    const { files, native } = this.uses;
    const read = (path: string) => native().recognizeText(path, true);
    const needsWords = !anchored || step.annotations.some(isDrawnBlur);
    const blurs = await told;
    try {
      const before = needsWords ? await read(files.pathFor(step.guideId, step.imagePath!)) : { lines: [] };
      const now = await read(path);
      const found = redact.enabled ? findBlurs(now, enabledKinds(redact.kinds)) : [];
      return {
        readings: { before, now },
        automatic: [...blurs, ...missingBlurs(found, blurs)],
      };
    } catch (error) {
      console.error('[guide me] The text of a screenshot could not be read', error);
      return { ...NOTHING, automatic: blurs };
    }
  }

  /** The step's edits on its new screenshot. */
  private refit(step: Step, shot: RefreshShot) {
    const { readings, automatic } = this.findings.get(shot.file) ?? NOTHING;
    const { unsure, ...edits } = refitStep(step, shot, readings);
    const dropped = droppedBlurs(step, shot, readings);
    return { unsure, dropped, edits: { ...edits, annotations: withBlurs(edits.annotations, automatic) } };
  }

  /** The shots as their steps would show them. */
  async proposals(): Promise<RefreshSession> {
    await Promise.all(this.searches);
    const { session } = this;
    const shots = session.shots.map((shot) => {
      const step = this.uses.steps.get(shot.stepId);
      if (!step) return { ...shot, picture: null, unsure: false };
      const { edits, unsure } = this.refit(step, shot);
      return { ...shot, picture: pictureOf({ ...step, ...edits, imagePath: shot.file }), unsure };
    });
    return { ...session, shots };
  }

  /** Puts the chosen screenshots in place and deletes the others. Returns how many were chosen. */
  async apply(stepIds: readonly string[]): Promise<number> {
    await Promise.all(this.searches);
    const { steps, versions, rescan } = this.uses;
    const { session } = this;
    const chosen = session.shots.filter((shot) => stepIds.includes(shot.stepId));
    if (chosen.length > 0) versions.create(session.guideId, 'Before refreshing screenshots', false);
    for (const shot of chosen) {
      const step = steps.get(shot.stepId);
      if (!step || step.deletedAt) continue;
      const { edits, dropped } = this.refit(step, shot);
      steps.refreshImage(step.id, shot.file, edits);
      // The file is the step's now: a discard must not delete it, even when a later shot fails.
      session.shots = session.shots.filter((other) => other !== shot);
      rescan(step.id, dropped);
    }
    this.discard();
    return chosen.length;
  }

  discard(): void {
    this.ended = true;
    for (const shot of this.session.shots.splice(0)) this.remove(shot);
  }

  private frameFor(step: Step, { width, height }: Size, scene: Scene): PhysicalRect {
    const key = `${width}x${height}`;
    const anchored = isAnchored(scene);
    const last = this.frames.get(key);
    if (!anchored && last && covers(scene.monitor, last)) return last;
    const old = { width, height, click: step.click, element: step.capture?.element?.bounds ?? null };
    const frame = refreshFrame(old, scene.monitor, scene, scene.window?.bounds ?? null);
    if (anchored) this.frames.set(key, frame);
    return frame;
  }

  private keep(shot: RefreshShot): void {
    if (this.ended) {
      this.remove(shot);
      return;
    }
    const { session } = this;
    const earlier = session.shots.find(({ stepId }) => stepId === shot.stepId);
    if (earlier) this.remove(earlier);
    session.shots = [...session.shots.filter((other) => other !== earlier), shot];
    session.missed = session.missed.filter(({ stepId }) => stepId !== shot.stepId);
  }

  private remove({ file }: RefreshShot): void {
    this.uses.files.removeFile(this.session.guideId, file);
  }
}

export function sizeOf(path: string): Promise<Size | null> {
  return readFile(path).then(imageInfo, () => null);
}

const isAnchored = ({ click, element }: Scene) => click !== null || element !== null;

/** The scene in pixels of the screenshot that shows this frame. */
function seenIn(frame: PhysicalRect, { click, element }: Scene) {
  const point = click ?? (element && centerOf(element));
  return {
    width: frame.width,
    height: frame.height,
    click: point && { x: point.x - frame.x, y: point.y - frame.y },
    element: element && localRect(element, frame),
    found: element !== null,
  };
}

async function cut(from: string, monitor: PhysicalRect, frame: PhysicalRect, to: string): Promise<void> {
  let picture = await readFile(from);
  if (!sameRect(frame, monitor)) {
    const { default: sharp } = await import('sharp');
    const { x: left, y: top, width, height } = localRect(frame, monitor);
    picture = await sharp(picture).extract({ left, top, width, height }).png().toBuffer();
  }
  await writeFile(to, picture, { flush: true });
}
