// OCR with Tesseract.
import { stat } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { Turns } from '@shared/turns';
import { createWorker, type Line, OEM, PSM, type Word, type Worker, type WorkerParams } from 'tesseract.js';
import type { OcrResult, RecognizedLine } from '../types';
import { type BitmapFont, bitmapFonts } from './bitmapFonts';
import { bitmapLines } from './bitmapText';
import { furtherReadings } from './furtherReadings';
import type { KnownValue } from './knownValues';
import { type LocatedIn, locatedLines } from './locatedLines';
import { apartFrom, passedOver } from './passedOver';
import { type Preparation, type ReadablePicture, readablePicture } from './readablePicture';
import { Recent } from './recent';
import { selectedText } from './selectedText';
import { columnsOf, letterStarts, withinRow, withoutCursor, withoutLineAbove } from './wordBoxes';

/** The reader holds much memory, and most people take their screenshots in one go. */
const REST_AFTER_MS = 120_000;
/** Of what holds no letter or number only the sure finds are worth keeping. */
const SURE = 60;
/** Pixels. Higher print is read better in the untouched picture. */
const LARGE = 16;

/** How each prepared picture is read. What was prepared is dark on white, so its lines need no second try inverted. */
const SETTINGS: Record<Preparation, Partial<WorkerParams>> = {
  plain: { tessedit_pageseg_mode: PSM.AUTO, tessedit_do_invert: '0' },
  smooth: { tessedit_pageseg_mode: PSM.SPARSE_TEXT, tessedit_do_invert: '0' },
  untouched: { tessedit_pageseg_mode: PSM.AUTO, tessedit_do_invert: '1' },
};

/** More than most captures have pictures. */
const MOST_KEPT = 200;

/** What the OCR engine read in a picture. */
interface Reading {
  /** The values that were looked for in it. */
  known: readonly KnownValue[];
  resultWith(known: readonly KnownValue[]): OcrResult;
}

/** Names the file and its content: a restored guide may have another picture of the same name. */
async function keyOf(path: string): Promise<string> {
  const file = await stat(path).catch(() => null);
  return [path, file?.size, file?.mtimeMs].join(' ');
}

/** Reads text in pictures, one at a time. */
export class Recognition {
  /** One for each reading, so that a picture's readings run side by side. */
  private readonly workers = new Map<Preparation, Promise<Worker>>();
  private readonly turns = new Turns();
  private fonts: Promise<BitmapFont[]> | undefined;
  private rest: NodeJS.Timeout | undefined;
  private readonly readings = new Recent<Reading>(MOST_KEPT);

  /** `known` are sensitive values that may stand in the picture. */
  async recognize(path: string, thorough: boolean, known: readonly KnownValue[] = []): Promise<OcrResult> {
    const kept = this.readings.get(await keyOf(path));
    if (kept && thorough) return kept.resultWith(known);
    return this.turns.run('reading', async () => {
      clearTimeout(this.rest);
      try {
        return await this.read(path, thorough, known);
      } finally {
        this.rest = setTimeout(() => this.close(), REST_AFTER_MS).unref();
      }
    });
  }

  /** The kept reading with the values that became known or were located since; null where there are none. */
  async readAgain(
    path: string,
    known: readonly KnownValue[],
    located?: LocatedIn,
  ): Promise<OcrResult | null> {
    const reading = this.readings.get(await keyOf(path));
    const before = new Set(reading?.known.map(({ value }) => value));
    const lines = reading && located ? await locatedLines(path, located).catch(() => []) : [];
    if (!reading || (lines.length === 0 && known.every(({ value }) => before.has(value)))) return null;
    const result = reading.resultWith(known);
    return { ...result, extraLines: [...(result.extraLines ?? []), ...lines] };
  }

  async close(): Promise<void> {
    clearTimeout(this.rest);
    const workers = [...this.workers.values()];
    this.workers.clear();
    await Promise.allSettled(workers.map(async (worker) => (await worker).terminate()));
  }

  private async read(path: string, thorough: boolean, known: readonly KnownValue[]): Promise<OcrResult> {
    const [key, picture] = await Promise.all([keyOf(path), readablePicture(path)]);
    const { width, height } = picture;
    const [first, untouched, bitmap, second, selected] = await Promise.all([
      this.linesBy('plain', picture),
      this.linesBy('untouched', picture),
      this.exactLines(picture),
      thorough ? this.linesBy('smooth', picture) : undefined,
      thorough ? this.selectedLines(picture) : [],
    ]);
    const again = second?.flatMap(({ words }) => words) ?? [];
    const surer = [...apartFrom(untouched.filter(isLarge), bitmap), ...bitmap];
    const lines = [...apartFrom(first, surer).map((line) => withoutLineAbove(line, again)), ...surer];
    if (!second) return { lines, width, height };
    const further = [...second, ...untouched, ...selected];
    const resultWith: Reading['resultWith'] = (values) => ({
      lines: [...lines, ...passedOver(lines, second)],
      extraLines: [...further, ...furtherReadings(lines, further, values)],
      width,
      height,
    });
    this.readings.set(key, { known, resultWith });
    return resultWith(known);
  }

  private async selectedLines(picture: ReadablePicture): Promise<RecognizedLine[]> {
    const selected = await selectedText(picture);
    if (!selected) return [];
    // Each reading misses some.
    return (await Promise.all([this.linesBy('plain', selected), this.linesBy('smooth', selected)])).flat();
  }

  private async exactLines(picture: ReadablePicture): Promise<RecognizedLine[]> {
    this.fonts ??= bitmapFonts();
    return (await this.fonts).flatMap((font) => bitmapLines(picture, font));
  }

  private async linesBy(preparation: Preparation, picture: ReadablePicture): Promise<RecognizedLine[]> {
    const starting = this.workers.get(preparation) ?? startWorker(SETTINGS[preparation]);
    this.workers.set(preparation, starting);
    starting.catch(() => this.workers.delete(preparation));
    const [worker, { png, scale }] = await Promise.all([starting, picture.enlarged(preparation)]);
    const { data } = await worker.recognize(png, {}, { blocks: true, text: false });
    const lines = data.blocks?.flatMap((block) => block.paragraphs.flatMap((part) => part.lines)) ?? [];
    return lines.flatMap((line) => toLines(line, scale));
  }
}

async function startWorker(settings: Partial<WorkerParams>): Promise<Worker> {
  const data = dirname(createRequire(import.meta.url).resolve('@tesseract.js-data/eng/package.json'));
  const worker = await new Promise<Worker>((resolve, reject) => {
    createWorker('eng', OEM.LSTM_ONLY, {
      langPath: join(data, '4.0.0_best_int'),
      gzip: true,
      cacheMethod: 'none',
      // Without a handler every failure is thrown where nobody can catch it. A failed start is told only here.
      errorHandler: reject,
    }).then(resolve, reject);
  });
  await worker.setParameters({ ...settings, user_defined_dpi: '200' });
  return worker;
}

/** Whether its letters are so thick that the preparation hollows them out. The borders of cells are high bars. */
const isLarge = ({ words }: RecognizedLine) =>
  words.some(({ text, height }) => height >= LARGE && /\w/.test(text));

/** Columns are lines of their own, or a number in one would run on into the next. */
function toLines(line: Line, scale: number): RecognizedLine[] {
  const boxed = line.words.filter(isText).map((word) => {
    const { x0, y0, x1, y1 } = withinRow(word, line);
    const text = withoutCursor(word.text.trim(), line.text);
    const letters = letterStarts(word);
    return {
      text,
      ...(letters?.length === text.length && { letters: letters.map((x) => Math.round(x / scale)) }),
      x: Math.round(x0 / scale),
      y: Math.round(y0 / scale),
      width: Math.round((x1 - x0) / scale),
      height: Math.round((y1 - y0) / scale),
    };
  });
  return columnsOf(boxed).map((words) => ({
    text: words.map((word) => word.text).join(' '),
    words,
  }));
}

function isText({ text, confidence }: Word): boolean {
  return /[\p{L}\p{N}]/u.test(text) || (text.trim() !== '' && confidence >= SURE);
}
