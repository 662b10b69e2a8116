import { setTimeout } from 'node:timers/promises';
import type { PhysicalRect } from '../../types';
import { centerOf } from '../rects';
import type { NativeElement } from '../types';
import { ask, type Ref } from './bus';
import { describeElement } from './element';
import { extentsOf } from './extents';
import { cellAt } from './grid';
import { type Placement, toProgram, toScreen } from './placement';
import { ROLE } from './roles';
import { nameOf, parentOf, roleOf } from './tree';

/** The editor's frame gets the keyboard first, then its paragraph. */
const OPENING_EVENTS = 2;
const READ_AFTER_MS = [15, 60, 200];
const LOOKS = 6;
const LOOK_AGAIN_MS = 40;

const wholeText = (ref: Ref) => ask<string>(ref, 'Text.GetText', 'ii', 0, -1);

/**
 * Typing straight into a spreadsheet. The first letter opens an editor over the cell, which does not tell of every
 * change and is gone with the end key, so it is read after each key.
 */
export class CellEntry {
  /** Where the cell stands on the screen, once its editor is open. */
  bounds: PhysicalRect | null = null;
  private events = 0;
  private keys = 0;
  private editor: Ref | null = null;
  private cell: Promise<NativeElement | null> = Promise.resolve(null);
  private reading = { text: '', keys: 0 };

  constructor(
    readonly sheet: Ref,
    private readonly placement: Promise<Placement | undefined>,
  ) {}

  get isOpen(): boolean {
    return this.events > 0;
  }

  /** Whether this control, which got the keyboard, is a part of the editor. */
  takes(ref: Ref): boolean {
    if (ref[0] !== this.sheet[0] || this.events >= OPENING_EVENTS) return false;
    if (++this.events === OPENING_EVENTS) this.cell = this.open(ref).catch(() => null);
    return true;
  }

  key(): void {
    this.keys++;
    for (const ms of READ_AFTER_MS) void setTimeout(ms).then(() => this.read());
  }

  /** The cell, and its text where that has as many letters as were typed. Null when no editor was seen. */
  async result(letters: number): Promise<{ element: NativeElement; text: string | null } | null> {
    const element = await this.cell;
    if (!element) return null;
    const fits = (text: string) => Array.from(text).length === letters;
    for (let look = 0; look < LOOKS; look++) {
      if (this.reading.keys === this.keys && fits(this.reading.text))
        return { element, text: this.reading.text };
      // The cell of a formula shows its result, which is not what was typed.
      const stored = this.reading.text.startsWith('=') ? '' : await this.stored(element).catch(() => '');
      if (fits(stored) && stored[0] === this.reading.text[0]) return { element, text: stored };
      await setTimeout(LOOK_AGAIN_MS);
      // A busy program shows its letters after the readings that the keys set off.
      await this.read();
    }
    return { element, text: null };
  }

  private async open(paragraph: Ref): Promise<NativeElement | null> {
    // Few calls come first: the editor of a short entry is soon gone.
    this.editor = paragraph;
    const [role, frame] = await Promise.all([roleOf(paragraph), parentOf(paragraph), this.read()]);
    const [title, told, placement] = await Promise.all([nameOf(frame), extentsOf(frame), this.placement]);
    // The frame is named as in "Cell B12".
    const name = /[A-Z]+\d+/.exec(title)?.[0];
    if (role !== ROLE.paragraph || !name || !placement) return null;
    this.bounds = toScreen(placement, told);
    const sheet = await describeElement(this.sheet, placement);
    return { ...sheet, name, label: name, controlType: 'DataItem', bounds: this.bounds };
  }

  private async read(): Promise<void> {
    const { editor, keys } = this;
    const text = editor && (await wholeText(editor).catch(() => null));
    if (text) this.reading = { text, keys };
  }

  private async stored({ name, bounds }: NativeElement): Promise<string> {
    const cell = await cellAt(
      this.sheet,
      toProgram((await this.placement)!, { ...centerOf(bounds), x: bounds.x + 4 }),
    );
    return cell && (await nameOf(cell)) === name ? wholeText(cell) : '';
  }
}
