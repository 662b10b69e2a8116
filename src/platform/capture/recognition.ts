// OCR with Tesseract.
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { createWorker, type Line, OEM, PSM, type Word, type Worker } from 'tesseract.js';
import { readablePicture } from './readablePicture';
import { Turns } from './turns';
import type { OcrResult, RecognizedLine } from './types';

/** The reader holds much memory, and most people take their screenshots in one go. */
const REST_AFTER_MS = 120_000;
/** Of what holds no letter or number only the sure finds are worth keeping. */
const SURE = 60;

/** Reads text in pictures, one at a time. */
export class Recognition {
  private worker: Promise<Worker> | null = null;
  private readonly turns = new Turns();
  private rest: NodeJS.Timeout | undefined;

  recognize(path: string, thorough: boolean): Promise<OcrResult> {
    return this.turns.take(async () => {
      clearTimeout(this.rest);
      try {
        return await this.read(path, thorough);
      } finally {
        this.rest = setTimeout(() => this.close(), REST_AFTER_MS).unref();
      }
    });
  }

  async close(): Promise<void> {
    clearTimeout(this.rest);
    const worker = this.worker;
    this.worker = null;
    await (await worker?.catch(() => null))?.terminate();
  }

  private async read(path: string, thorough: boolean): Promise<OcrResult> {
    const { png, width, height, scale } = await readablePicture(path);
    this.worker ??= startWorker();
    const worker = await this.worker.catch((error) => {
      this.worker = null;
      throw error;
    });
    const linesBy = async (mode: PSM): Promise<RecognizedLine[]> => {
      await worker.setParameters({ tessedit_pageseg_mode: mode, user_defined_dpi: '200' });
      const { data } = await worker.recognize(png, {}, { blocks: true });
      const lines = data.blocks?.flatMap((block) => block.paragraphs.flatMap((part) => part.lines)) ?? [];
      return lines.flatMap((line) => toLine(line, scale) ?? []);
    };
    const lines = await linesBy(PSM.AUTO);
    const extraLines = thorough ? await linesBy(PSM.SPARSE_TEXT) : undefined;
    return { lines, extraLines, width, height };
  }
}

function startWorker(): Promise<Worker> {
  const data = dirname(createRequire(import.meta.url).resolve('@tesseract.js-data/eng/package.json'));
  return new Promise((resolve, reject) => {
    createWorker('eng', OEM.LSTM_ONLY, {
      langPath: join(data, '4.0.0_best_int'),
      gzip: true,
      cacheMethod: 'none',
      // Without a handler every failure is thrown where nobody can catch it. A failed start is told only here.
      errorHandler: reject,
    }).then(resolve, reject);
  });
}

function toLine(line: Line, scale: number): RecognizedLine | null {
  const words = line.words.filter(isText).map(({ text, bbox: { x0, y0, x1, y1 } }) => ({
    text,
    x: Math.round(x0 / scale),
    y: Math.round(y0 / scale),
    width: Math.round((x1 - x0) / scale),
    height: Math.round((y1 - y0) / scale),
  }));
  return words.length > 0 ? { text: words.map((word) => word.text).join(' '), words } : null;
}

function isText({ text, confidence }: Word): boolean {
  return /[\p{L}\p{N}]/u.test(text) || (text.trim() !== '' && confidence >= SURE);
}
