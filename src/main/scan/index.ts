import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { type BlurMark, isBlur } from '@shared/annotations';
import type { OcrLine } from '@shared/capture';
import { enabledKinds } from '@shared/capture/preferences';
import type { ImageRect, Size } from '@shared/geometry';
import type { Step } from '@shared/records';
import { covers, growRect, unionRects } from '@shared/rects';
import type { SensitiveKind } from '@shared/sensitive';
import { missingBlurs, withoutUncovered } from '@shared/sensitive/missingBlurs';
import { HIDDEN, isScanned, joinLines, UNSCANNED } from '@shared/sensitive/readableText';
import { findSensitiveAreas, findTypedAreas, type TypedSensitiveValue } from '@shared/sensitive/textAreas';
import type { AppSettings } from '@shared/settings';
import { isPlainName } from '@shared/transfer/package/guidePackage';
import { Turns } from '@shared/turns';
import { transaction } from '../db/database';
import { type HiddenOn, hiddenOn, hiddenWherever, keepOn, type Place, watchHiddenText } from '../db/hidden';
import { replaceIndexedSteps } from '../db/searchIndex';
import type { StepRepo } from '../db/steps';
import { friendlyMessage, PlainError } from '../errors';
import type { GuideFiles } from '../library/files';
import { type OwedScans, PendingScans } from './pendingScans';

/** What text recognition answers about one picture; boxes are in its pixels. */
export interface Recognition extends Size {
  lines: OcrLine[];
  /** Further readings of the same picture. In some, another value of its kind stands in for a misread one. */
  extraLines?: (OcrLine & { isStandIn?: boolean })[];
}

interface ScanServiceOptions {
  recognize: (path: string, thorough: boolean) => Promise<Recognition>;
  /** Null when no sensitive values became known since the picture was read. */
  recognizeAgain?: (path: string) => Promise<Recognition | null>;
  steps: StepRepo;
  files: GuideFiles;
  /** Where the queue is kept between runs. */
  pendingFile: string;
  settings: () => AppSettings;
  changed: () => void;
  /** Brings linked copies of reusable steps up to date. */
  followSets: () => void;
}

/** Separate queues, so that blurring never waits behind plain OCR. */
type Queue = 'scan' | 'reading';

/** In pixels: how far two readings' boxes of a text usually differ. */
const BOX_ERROR = 3;

/** Caps the OCR backlog that is resumed at start-up. */
const MOST_RESUMED = 200;

type AutomaticBlur = BlurMark & { reason: SensitiveKind };

/** What a queued scan knows beside the picture. */
interface ScanHints {
  /** What the person typed while the picture was taken. */
  typed?: readonly TypedSensitiveValue[];
  /** Automatic blurs that the picture lost: their kinds are blurred too, and when the scan fails they come back. */
  dropped?: readonly BlurMark[];
}

/**
 * Reads the text of screenshots and blurs the sensitive values in it. What is queued are pictures: a scan hides what it
 * finds in every step that shows the picture or has shown it.
 */
export class ScanService {
  private readonly turns = new Turns<Queue>();
  /** The pictures whose queued scan has not ended, once for each scan. */
  private readonly queued: string[] = [];
  /** Where somebody asked to hide something. No later run goes on with that. */
  private readonly asked: string[] = [];
  /** What is looked at once more after a capture, which takes moments. */
  private readonly again: string[] = [];
  /** Each resolves when a picture leaves one of these. */
  private readonly ends = new Set<Promise<void>>();
  private readonly pending: PendingScans;
  private readonly takeHiddenText: () => string[];
  private resumed = false;
  private changedText: NodeJS.Immediate | undefined;

  constructor(private readonly options: ScanServiceOptions) {
    this.pending = new PendingScans(options.pendingFile);
    this.takeHiddenText = watchHiddenText(options.steps.db);
  }

  /** Scans the step's picture later, behind those already queued. */
  enqueue(stepId: string, redact: boolean, typed: readonly TypedSensitiveValue[] = []): void {
    const picture = this.options.steps.get(stepId)?.imagePath;
    if (picture) this.queue(picture, redact, { typed });
  }

  /** Looks later in pictures of a capture for what became known only after they were read. */
  lookAgain(stepIds: readonly string[], typed: readonly TypedSensitiveValue[]): void {
    const { steps, files, recognizeAgain, changed } = this.options;
    for (const { imagePath: picture, guideId } of stepIds.flatMap((id) => steps.get(id) ?? [])) {
      if (!picture) continue;
      this.inTurn(
        picture,
        async () => {
          const read = await recognizeAgain?.(files.pathFor(guideId, picture));
          if (!read) return;
          this.applyReading(picture, read, true, { typed });
          changed();
        },
        this.again,
      );
    }
  }

  /** Scans a retaken screenshot later, which lost these automatic blurs of the earlier one. */
  retaken(stepId: string, dropped: readonly BlurMark[]): void {
    const picture = this.options.steps.get(stepId)?.imagePath;
    const redact = this.options.settings().capture.redact.enabled || dropped.length > 0;
    if (picture) this.queue(picture, redact, { dropped });
  }

  /** An imported guide may name anything. */
  isHere({ guideId, picture }: Omit<Place, 'stepId'>): boolean {
    return isPlainName(picture) && existsSync(this.options.files.pathFor(guideId, picture));
  }

  private queue(picture: string, wanted: boolean, hints: ScanHints = {}): void {
    const redact = wanted || this.owesBlurs(picture);
    this.pending.add(picture, redact);
    this.inTurn(picture, () => this.scanPicture(picture, redact, hints));
  }

  /** Scans an earlier picture of the step later, for this step alone: what an import named may be another elsewhere. */
  enqueueEarlier(stepId: string): void {
    const picture = this.options.steps.get(stepId)?.imagePath;
    if (!picture) return;
    const redact = this.options.settings().capture.redact.enabled;
    this.pending.add(picture, redact);
    this.inTurn(picture, async () => {
      await this.scan(stepId, redact);
      this.pending.remove([picture]);
    });
  }

  private inTurn(picture: string, scan: () => Promise<unknown>, queued = this.queued): void {
    const leave = this.expectBlurs(picture, queued);
    void this.later('scan', () => scan().finally(leave));
  }

  /** Counts the picture among those that may still get blurs, until the returned function is called. */
  expectBlurs(picture: string, queued = this.asked): () => void {
    queued.push(picture);
    let resolve = () => {};
    const end = new Promise<void>((resolveEnd) => {
      resolve = resolveEnd;
    });
    this.ends.add(end);
    return () => {
      if (this.ends.delete(end)) queued.splice(queued.indexOf(picture), 1);
      resolve();
    };
  }

  /** Whether the scan that blurs this picture has yet to finish. */
  owesBlurs(picture: string | null): boolean {
    return picture !== null && this.pending.redacts(picture);
  }

  /** How many of the guide's steps may still get blurs: its pictures must not leave before that is 0. */
  queuedIn(guideId: string): number {
    // Scans that quitting cut off count too, even before the start-up timer has resumed them.
    if (!this.resumed) this.resume();
    const { steps, followSets } = this.options;
    // Whoever waits sees the number go down with each picture that was read.
    const left = steps.showing(guideId, [...this.queued, ...this.asked]);
    if (left === 0) followSets();
    return left || Math.min(1, steps.showing(guideId, this.again));
  }

  /** Resolves once `queuedIn` is 0, for what the core itself sends out. */
  async scanned(guideId: string): Promise<void> {
    // Not for the whole queue, in which other guides may have hundreds.
    while (this.queuedIn(guideId) > 0) await Promise.race(this.ends);
  }

  /** Whether something is still in sight that somebody asked to hide. */
  get isHiding(): boolean {
    return this.asked.length > 0;
  }

  /** Resolves once all that somebody asked to hide is hidden. */
  async settle(): Promise<void> {
    while (this.isHiding) await Promise.race(this.ends);
  }

  /** Scans what a backup held unscanned, once guides came back from it. */
  takeOver(owed: OwedScans): void {
    for (const [picture, redact] of owed)
      if (!this.queued.includes(picture) && this.holders(picture).length > 0) this.queue(picture, redact);
  }

  /** Goes on with what was still queued when the application ended: it may show secrets. */
  resume(): void {
    this.resumed = true;
    for (const picture of this.pending.pictures)
      if (!this.queued.includes(picture)) this.queue(picture, this.pending.redacts(picture));
    for (const id of this.options.steps.partlyRead(MOST_RESUMED, this.queued))
      this.later('reading', () => this.words(id));
  }

  private holders(picture: string): HiddenOn[] {
    return hiddenWherever(this.options.steps.db, picture);
  }

  private async scanPicture(picture: string, redact: boolean, hints: ScanHints): Promise<void> {
    const [holder] = this.holders(picture);
    if (!holder) return this.pending.remove([picture]);
    try {
      this.applyReading(picture, await this.recognize(holder.guideId, picture, redact), redact, hints);
      this.pending.remove([picture]);
    } catch (error) {
      const { dropped = [] } = hints;
      if (dropped.length > 0) this.hide(picture, () => [...dropped]);
      throw error;
    } finally {
      this.options.changed();
    }
  }

  private applyReading(
    picture: string,
    read: Recognition,
    redact: boolean,
    { typed, dropped = [] }: ScanHints,
  ): void {
    const lost = Object.fromEntries(dropped.map(({ reason }) => [reason, true]));
    const kinds = enabledKinds({ ...this.options.settings().capture.redact.kinds, ...lost });
    const found = redact ? findBlurs(read, kinds, typed) : [];
    this.hide(
      picture,
      ({ blurs, uncovered }) => missingBlurs(withoutUncovered(found, uncovered), [...blurs, ...uncovered]),
      wordsOf(read),
    );
  }

  /** Adds blurs in every step with the picture. */
  private hide(picture: string, blursFor: (on: HiddenOn) => BlurMark[], words?: OcrLine[]): void {
    const { steps } = this.options;
    transaction(steps.db, () => {
      for (const on of this.holders(picture)) {
        const added = blursFor(on);
        if (added.length > 0 || words) this.hideOn(on, added, words);
      }
    });
    this.followText();
  }

  /** Adds blurs on a picture of one step, which may show another one by now. */
  hideOn(on: HiddenOn, added: BlurMark[], words?: OcrLine[]): void {
    const { steps } = this.options;
    const step = steps.get(on.stepId);
    if (step?.imagePath === on.picture) {
      this.store(step, words, added);
      return;
    }
    if (added.length === 0) return;
    keepOn(steps.db, { ...on, blurs: [...on.blurs, ...added] });
    // The shown one may have been turned from it.
    if (step) steps.showBlurs(step.id);
    steps.touchGuides([on.guideId]);
  }

  private store({ id, guideId, annotations }: Step, words: OcrLine[] | undefined, added: BlurMark[]): void {
    const { steps } = this.options;
    if (words) steps.applyScan(id, joinLines(words), added, words);
    else steps.write(id, { annotations: [...annotations, ...added] });
    // Sync and approval tell by its change time that a guide looks different.
    if (added.length > 0) steps.touchGuides([guideId]);
  }

  /**
   * Scans a picture of one step at once, by default the shown one, also for what was uncovered there. Answers how many
   * blurs were added. `kinds` are by default those of the settings.
   */
  async scan(
    stepId: string,
    redact = true,
    kinds?: readonly SensitiveKind[],
    picture = this.options.steps.get(stepId)?.imagePath,
  ): Promise<number> {
    const { steps, settings, changed } = this.options;
    const known = () => (picture ? hiddenOn(steps.db, stepId, picture) : null);
    const place = known();
    if (!place) return 0;
    const read = await this.recognize(place.guideId, place.picture, redact);
    const on = known();
    if (!on) return 0;
    const found = redact ? findBlurs(read, kinds ?? enabledKinds(settings().capture.redact.kinds)) : [];
    const added = missingBlurs(found, on.blurs);
    const words = wordsOf(read);
    this.hideOn(on, added, words);
    for (const step of this.copiesOf(on)) if (!isScanned(step.ocrText)) this.store(step, words, []);
    this.followText();
    changed();
    return added.length;
  }

  /** The linked copies of a reusable step that show the same picture. */
  private copiesOf({ stepId, picture }: Place): Step[] {
    const { steps } = this.options;
    return this.holders(picture)
      .flatMap((on) => steps.get(on.stepId) ?? [])
      .filter(
        ({ imagePath, settings }) => imagePath === picture && settings.sharedFrom?.original?.id === stepId,
      );
  }

  /** The recognised words of the step's screenshot, read now when they never were. */
  async words(stepId: string): Promise<OcrLine[]> {
    const { steps, changed } = this.options;
    const stored = steps.ocrWords(stepId);
    if (stored) return stored;
    const read = await this.read(stepId);
    if (!read) return [];
    const { ocrText, updatedAt } = read.step;
    const lines = wordsOf(read.text);
    if (!isScanned(ocrText)) lines.unshift(UNSCANNED);
    // The step itself stays as it is, for whoever goes by its change time.
    steps.write(stepId, { ocrText: joinLines(lines), ocrWords: lines }, updatedAt);
    this.index([stepId]);
    this.followText();
    // The guide check judges a screenshot by its stored text.
    changed();
    return steps.ocrWords(stepId) ?? [];
  }

  /** The words including those under blurs. The stored ones are masked, so this reading is not stored. */
  async realWords(stepId: string): Promise<OcrLine[]> {
    const { steps } = this.options;
    const stored = steps.ocrWords(stepId);
    const isMasked = stored
      ? joinLines(stored).includes(HIDDEN)
      : steps.get(stepId)?.annotations.some(isBlur);
    if (!isMasked) return (await this.words(stepId)).filter(({ text }) => text !== UNSCANNED.text);
    const read = await this.read(stepId);
    return read ? wordsOf(read.text) : [];
  }

  /** Where a search finds a text in a picture of the step. */
  async areasOf(place: Place, search: (lines: OcrLine[]) => ImageRect[]): Promise<ImageRect[]> {
    const { stepId, guideId, picture } = place;
    const isShown = () => this.options.steps.get(stepId)?.imagePath === picture;
    if (!isShown()) return search(wordsOf(await this.recognize(guideId, picture, true)));
    const words = await this.realWords(stepId);
    // These may be the words of a picture that took its place.
    return isShown() ? search(words) : this.areasOf(place, search);
  }

  /** Reads the picture that the step shows, and once more when another one took its place meanwhile. */
  private async read(stepId: string): Promise<{ step: Step; text: Recognition } | null> {
    const { steps } = this.options;
    const step = steps.get(stepId);
    if (!step?.imagePath) return null;
    const text = await this.recognize(step.guideId, step.imagePath, true);
    const current = steps.get(stepId);
    if (!current) return null;
    return current.imagePath === step.imagePath ? { step: current, text } : this.read(stepId);
  }

  /** After blurs or pictures changed: text under blurs leaves the search index, and pictures are read again. */
  followText(): void {
    this.changedText ??= setImmediate(() => {
      this.changedText = undefined;
      const { steps } = this.options;
      if (!steps.db.open) return;
      const ids = this.takeHiddenText();
      this.index(ids);
      for (const id of ids) if (!steps.ocrWords(id)) this.later('reading', () => this.words(id));
    });
  }

  private index(stepIds: string[]): void {
    try {
      // The index is in every backup too. Its failure must cost no blur.
      replaceIndexedSteps(this.options.steps.db, stepIds);
    } catch (error) {
      console.error('[library] Old text stays in the index until the next search', error);
    }
  }

  /** A failure is only logged, and the queue goes on. */
  private async later(queue: Queue, work: () => Promise<unknown>): Promise<void> {
    try {
      await this.turns.run(queue, work);
    } catch (error) {
      // What quitting cuts off has not failed: the next start resumes it.
      if (this.options.steps.db.open) console.error('[scan] A background scan failed', error);
    }
  }

  private async recognize(guideId: string, file: string, thorough: boolean): Promise<Recognition> {
    try {
      return await this.options.recognize(this.options.files.pathFor(guideId, file), thorough);
    } catch (cause) {
      if (cause instanceof PlainError || friendlyMessage(cause)) throw cause;
      throw new PlainError('The text in a screenshot couldn’t be read.', { cause });
    }
  }
}

/** Whether both readings found the same. One may have taken a word's place for higher, with that of its neighbours. */
function isAlike(one: OcrLine, other: OcrLine): boolean {
  if (one.text !== other.text) return false;
  const [box, otherBox] = [unionRects(one.words), unionRects(other.words)];
  if (!box || !otherBox) return true;
  return covers(growRect(box, BOX_ERROR), otherBox) && covers(growRect(otherBox, BOX_ERROR), box);
}

function wordsOf({ lines, extraLines = [] }: Recognition): OcrLine[] {
  // A bullet in the picture must not pass for a masked letter.
  const unmasked = (text: string) => text.replaceAll(HIDDEN, '·');
  const further = extraLines.filter((line) => !line.isStandIn && !lines.some((one) => isAlike(one, line)));
  return [...lines, ...further.map((line) => ({ ...line, further: true }))].map((line) => ({
    ...line,
    text: unmasked(line.text),
    words: line.words.map((word) => ({ ...word, text: unmasked(word.text) })),
  }));
}

/** The blurs that a picture needs by its text. */
export function findBlurs(
  read: Recognition,
  kinds: readonly SensitiveKind[],
  typed: readonly TypedSensitiveValue[] = [],
): AutomaticBlur[] {
  const lines = [...read.lines, ...(read.extraLines ?? [])];
  const areas = [
    ...findSensitiveAreas(lines, kinds, read),
    ...findTypedAreas(
      lines,
      typed.filter(({ kind }) => kinds.includes(kind)),
      read,
    ),
  ];
  return areas.map(({ kind, bounds: { x, y, width, height } }) => ({
    kind: 'blur',
    id: randomUUID(),
    x,
    y,
    width,
    height,
    reason: kind,
  }));
}
