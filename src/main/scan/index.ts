import { randomUUID } from 'node:crypto';
import { type BlurMark, isBlur } from '@shared/annotations';
import type { OcrLine } from '@shared/capture';
import { enabledKinds } from '@shared/capture/preferences';
import type { ImageRect, Size } from '@shared/geometry';
import type { Step } from '@shared/records';
import { covers, intersect } from '@shared/rects';
import { SENSITIVE_KINDS, type SensitiveKind } from '@shared/sensitive';
import { HIDDEN, joinLines, readableText } from '@shared/sensitive/readableText';
import {
  findSensitiveAreas,
  findTypedAreas,
  TEXT_PAD,
  type TypedSensitiveValue,
} from '@shared/sensitive/textAreas';
import type { AppSettings } from '@shared/settings';
import { Turns } from '@shared/turns';
import { replaceIndexedSteps } from '../db/searchIndex';
import type { StepRepo } from '../db/steps';
import { friendlyMessage, PlainError } from '../errors';
import type { GuideFiles } from '../library/files';
import { type OwedScans, PendingScans } from './pendingScans';

/** What text recognition answers about one picture; boxes are in its pixels. */
export interface Recognition extends Size {
  lines: OcrLine[];
  /** Further readings of the same picture. */
  extraLines?: OcrLine[];
}

interface ScanServiceOptions {
  recognize: (path: string, thorough: boolean) => Promise<Recognition>;
  steps: StepRepo;
  files: GuideFiles;
  /** Where the queue is kept between runs. */
  pendingFile: string;
  settings: () => AppSettings;
  changed: () => void;
}

/** Separate queues, so that blurring never waits behind plain OCR. */
type Queue = 'scan' | 'reading';

/** From this share on, an area under a blur needs no other. */
const COVERED = 0.85;
/** Of a text's height: two rows never share as much. */
const SAME_ROW = 2 / 3;
/** How far a value's area may stand out of a blur: its padding, and the faint edge of a letter. */
const BARE_EDGE = TEXT_PAD + 1;

/** Caps the OCR backlog that is resumed at start-up. */
const MOST_RESUMED = 200;

/** Reads the text of step screenshots and blurs the sensitive values in it. */
export class ScanService {
  private readonly turns = new Turns<Queue>();
  /** The steps whose scan was asked for in this run. */
  private readonly known = new Set<string>();
  /** The steps whose former text the search index may still hold. */
  private readonly rewritten = new Set<string>();
  /** The steps whose queued scan has not ended, once for each scan. */
  private readonly queued: string[] = [];
  private readonly pending: PendingScans;
  private resumed = false;
  private followedUntil: string;

  constructor(private readonly options: ScanServiceOptions) {
    this.followedUntil = options.steps.clock();
    this.pending = new PendingScans(options.pendingFile);
  }

  /** Scans later, behind those already queued. */
  enqueue(stepId: string, redact: boolean, typed: readonly TypedSensitiveValue[] = []): void {
    this.queue(stepId, redact, () => this.scan(stepId, redact, undefined, typed));
  }

  /**
   * Scans a retaken or restored screenshot later. The kinds of text that the `dropped` blurs hid are blurred whatever
   * the settings say now, and when the scan fails those blurs come back.
   */
  retaken(stepId: string, dropped: readonly BlurMark[] = []): void {
    const { steps, settings, changed } = this.options;
    const { enabled, kinds } = settings().capture.redact;
    const wanted = SENSITIVE_KINDS.map(({ kind }) => kind).filter(
      (kind) => kinds[kind] || dropped.some(({ reason }) => reason === kind),
    );
    const picture = steps.get(stepId)?.imagePath ?? null;
    const redact = enabled || dropped.length > 0 || this.owesBlurs(picture);
    this.queue(stepId, redact, () =>
      this.scan(stepId, redact, wanted).catch((error) => {
        const step = steps.get(stepId);
        if (step && step.imagePath === picture && dropped.length > 0) {
          steps.setImageEdits(stepId, { annotations: [...step.annotations, ...dropped], crop: step.crop });
          changed();
        }
        throw error;
      }),
    );
  }

  private queue(stepId: string, redact: boolean, scan: () => Promise<unknown>): void {
    const picture = this.options.steps.get(stepId)?.imagePath;
    if (picture) this.pending.add(picture, redact);
    this.known.add(stepId);
    this.queued.push(stepId);
    this.later('scan', () => {
      // A trashed step may be restored; let it be queued again then.
      if (this.options.steps.get(stepId)?.deletedAt) this.known.delete(stepId);
      return scan().finally(() => this.queued.shift());
    });
  }

  /** Reads a picture that is not new to the step. It is blurred only if its first scan is still owed. */
  requeue(stepId: string): void {
    const picture = this.options.steps.get(stepId)?.imagePath;
    if (picture) this.enqueue(stepId, this.owesBlurs(picture));
  }

  /** Whether the scan that blurs this picture has yet to finish. */
  owesBlurs(picture: string | null): boolean {
    return picture !== null && this.pending.redacts(picture);
  }

  /** How many of the guide's steps may still get blurs: its pictures must not leave before that is 0. */
  queuedIn(guideId: string): number {
    // Scans that quitting cut off count too, even before the start-up timer has resumed them.
    if (!this.resumed) this.resume();
    const steps = [...new Set(this.queued)].map((id) => this.options.steps.get(id));
    return steps.filter((step) => step?.guideId === guideId && !step.deletedAt).length;
  }

  /** Resolves once `queuedIn` is 0, for what the core itself sends out. */
  async scanned(guideId: string): Promise<void> {
    while (this.queuedIn(guideId) > 0) await this.turns.run('scan', () => {});
  }

  /** Scans captured steps that were copied before their original was, or brought back after their turn. */
  followChanges(): void {
    const { steps } = this.options;
    const since = this.followedUntil;
    this.followedUntil = steps.clock();
    for (const { id, trashed } of steps.unread(this.pending.pictures, since)) {
      if (!trashed && !this.known.has(id)) this.requeue(id);
    }
  }

  /** Scans what a backup held unscanned, once guides came back from it. */
  takeOver(owed: OwedScans): void {
    for (const { id, picture, trashed } of this.options.steps.unread([...owed.keys()]))
      if (!trashed && !this.queued.includes(id)) this.enqueue(id, owed.get(picture) ?? false);
  }

  /** Goes on with what was still queued when the application ended: it may show secrets. */
  resume(): void {
    const { steps } = this.options;
    this.resumed = true;
    const { pictures } = this.pending;
    const unread = steps.unread(pictures);
    this.pending.remove(pictures.filter((picture) => !unread.some((step) => step.picture === picture)));
    for (const { id, trashed } of unread) if (!trashed && !this.queued.includes(id)) this.requeue(id);
    for (const id of steps.partlyRead(MOST_RESUMED)) this.later('reading', () => this.words(id));
  }

  /** Answers how many blurs were added. */
  async scan(
    stepId: string,
    redact: boolean,
    kinds = enabledKinds(this.options.settings().capture.redact.kinds),
    typed: readonly TypedSensitiveValue[] = [],
  ): Promise<number> {
    const { steps, changed } = this.options;
    const step = steps.get(stepId);
    if (!step?.imagePath || step.deletedAt) return 0;
    const read = await this.recognize(step.guideId, step.imagePath, redact);

    const current = steps.get(stepId);
    if (!current) return 0;
    // Another picture took its place meanwhile: what was read belongs to the old one.
    if (current.imagePath !== step.imagePath) return this.scan(stepId, redact, kinds, typed);
    const blurs = redact ? newBlurs(read, kinds, typed, current.annotations.filter(isBlur)) : [];
    this.store(current, wordsOf(read), blurs);
    // Its copies may still wait for theirs.
    if (steps.unread([step.imagePath]).length === 0) this.pending.remove([step.imagePath]);
    // Sync and approval tell by its change time that a guide looks different.
    if (blurs.length > 0) steps.touchGuides([current.guideId]);
    changed();
    return blurs.length;
  }

  /** The recognised words of the step's screenshot, read now when they never were. */
  async words(stepId: string): Promise<OcrLine[]> {
    const { steps } = this.options;
    const stored = steps.ocrWords(stepId);
    if (stored) return stored;
    const step = steps.get(stepId);
    if (!step?.imagePath) return [];
    const read = await this.recognize(step.guideId, step.imagePath, true);
    const current = steps.get(stepId);
    if (current && current.imagePath !== step.imagePath) return this.words(stepId);
    if (!current) return [];
    // With a text the step would pass for scanned after a quit, and never get its blurs.
    if (current.ocrText === null && this.queued.includes(stepId) && this.owesBlurs(step.imagePath))
      return wordsOf(read);
    const words = this.store(current, wordsOf(read));
    // The guide check judges a screenshot by its stored text.
    this.options.changed();
    return words;
  }

  /** The words including those under blurs. The stored ones are masked, so this reading is not stored. */
  async realWords(stepId: string): Promise<OcrLine[]> {
    const { steps } = this.options;
    const step = steps.get(stepId);
    const stored = steps.ocrWords(stepId);
    const isMasked = stored ? joinLines(stored).includes(HIDDEN) : step?.annotations.some(isBlur);
    if (!isMasked || !step?.imagePath) return this.words(stepId);
    const read = await this.recognize(step.guideId, step.imagePath, true);
    return steps.get(stepId)?.imagePath === step.imagePath ? wordsOf(read) : this.realWords(stepId);
  }

  /** Blurs of the step came or went, but not by a scan: the text that is kept has to follow. */
  blursChanged(stepId: string, before: readonly BlurMark[]): void {
    const step = this.options.steps.get(stepId);
    if (!step?.ocrText) return;
    const blurs = step.annotations.filter(isBlur);
    if (!areCovered(blurs, before)) this.hideText(step);
    if (!areCovered(before, blurs) && step.ocrText.includes(HIDDEN)) this.readAgain(stepId);
  }

  /** Takes out of the kept text what is blurred now. */
  private hideText(step: Step): void {
    const { steps } = this.options;
    const words = steps.ocrWords(step.id);
    if (words) this.store(step, words);
    else {
      // Nothing tells which part of the text is under the blurs.
      steps.applyScan(step.id, HIDDEN, []);
      this.followInIndex(step.id);
      this.readAgain(step.id);
    }
  }

  /** Whoever asks for the words before their turn has them read at once. */
  private readAgain(stepId: string): void {
    this.options.steps.write(stepId, { ocrWords: null });
    this.later('reading', () => this.words(stepId));
  }

  /** What a blur covers is not kept as text either. */
  private store(step: Step, lines: OcrLine[], added: BlurMark[] = []): OcrLine[] {
    const readable = readableText(lines, [...step.annotations.filter(isBlur), ...added]);
    this.options.steps.applyScan(step.id, joinLines(readable), added, readable);
    this.followInIndex(step.id);
    return readable;
  }

  /** The index is in every backup too. It follows after the change, so that its failure costs no blur. */
  private followInIndex(stepId: string): void {
    if (this.rewritten.size === 0) setImmediate(() => this.updateIndex());
    this.rewritten.add(stepId);
  }

  private updateIndex(): void {
    const { db } = this.options.steps;
    const ids = [...this.rewritten];
    this.rewritten.clear();
    try {
      if (db.open) replaceIndexedSteps(db, ids);
    } catch (error) {
      console.error('[library] Old text stays in the index until the next search', error);
    }
  }

  /** A failure is only logged, and the queue goes on. */
  private later(queue: Queue, work: () => Promise<unknown>): void {
    this.turns.run(queue, work).catch((error) => {
      // What quitting cuts off has not failed: the next start resumes it.
      if (this.options.steps.db.open) console.error('[scan] A background scan failed', error);
    });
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

function areCovered(blurs: readonly BlurMark[], by: readonly BlurMark[]): boolean {
  return blurs.every((blur) => by.some((other) => covers(other, blur)));
}

function wordsOf({ lines }: Recognition): OcrLine[] {
  // A bullet in the picture must not pass for a masked letter.
  const unmasked = (text: string) => text.replaceAll(HIDDEN, '·');
  return lines.map(({ text, words }) => ({
    text: unmasked(text),
    words: words.map((word) => ({ ...word, text: unmasked(word.text) })),
  }));
}

function newBlurs(
  read: Recognition,
  kinds: readonly SensitiveKind[],
  typed: readonly TypedSensitiveValue[],
  existing: readonly BlurMark[],
): BlurMark[] {
  const lines = [...read.lines, ...(read.extraLines ?? [])];
  const areas = [
    ...findSensitiveAreas(lines, kinds, read),
    ...findTypedAreas(
      lines,
      typed.filter(({ kind }) => kinds.includes(kind)),
      read,
    ),
  ];
  const added: BlurMark[] = [];
  for (const { kind, bounds } of areas) {
    if ([...existing, ...added].some((blur) => hides(blur, kind, bounds))) continue;
    const { x, y, width, height } = bounds;
    added.push({ kind: 'blur', id: randomUUID(), x, y, width, height, reason: kind });
  }
  return added;
}

function hides(blur: BlurMark, kind: SensitiveKind, area: ImageRect): boolean {
  if (blur.reason !== kind) return coveredShare(area, blur) > COVERED;
  // The same value found by other means. OCR's box of a word takes in what touches it, such as the wave under a typo.
  const text = { ...area, y: area.y + TEXT_PAD, height: area.height - 2 * TEXT_PAD };
  const shared = intersect(text, blur);
  return shared !== null && isAsLong(blur, area) && shared.height > SAME_ROW * text.height;
}

/** One reading may lack a letter that the other has found, and LibreOffice tells a cell's letters too narrow. */
function isAsLong(blur: ImageRect, { x, width }: ImageRect): boolean {
  return blur.x <= x + BARE_EDGE && blur.x + blur.width >= x + width - BARE_EDGE;
}

function coveredShare(area: ImageRect, cover: ImageRect): number {
  const shared = intersect(area, cover);
  return shared ? (shared.width * shared.height) / Math.max(1, area.width * area.height) : 0;
}
