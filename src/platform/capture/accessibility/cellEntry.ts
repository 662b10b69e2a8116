import type { PhysicalRect } from '../../types';
import { centerOf } from '../rects';
import type { NativeElement } from '../types';
import { ask, type Ref } from './bus';
import { DirectEntry, type DirectText } from './directEntry';
import { describeElement } from './element';
import { extentsOf } from './extents';
import { cellAt } from './grid';
import { type Placement, toProgram, toScreen } from './placement';
import { ROLE } from './roles';
import { nameOf, parentOf, roleOf } from './tree';

/** The editor's frame gets the keyboard first, then its paragraph. */
const OPENING_EVENTS = 2;

const wholeText = (ref: Ref) => ask<string>(ref, 'Text.GetText', 'ii', 0, -1);

/** The cell that is edited in this paragraph, if it is one; the frame around it is named as in "Cell B12". */
export async function editedCell(
  paragraph: Ref,
  sheet: Ref,
  placement: Placement,
): Promise<NativeElement | null> {
  // Few calls come first: the editor of a short entry is soon gone.
  const [role, frame] = await Promise.all([roleOf(paragraph), parentOf(paragraph)]);
  if (role !== ROLE.paragraph) return null;
  const [title, told, document, own] = await Promise.all([
    nameOf(frame),
    extentsOf(frame),
    parentOf(frame),
    parentOf(sheet),
  ]);
  const name = /[A-Z]+\d+/.exec(title)?.[0];
  if (!name || document[1] !== own[1]) return null;
  const bounds = toScreen(placement, told);
  return {
    ...(await describeElement(sheet, placement)),
    name,
    label: name,
    controlType: 'DataItem',
    bounds,
  };
}

/** Typing straight into a spreadsheet. */
export class CellEntry extends DirectEntry {
  bounds: PhysicalRect | null = null;
  private events = 0;
  private editor: Ref | null = null;
  /** Whether the editor was there before a letter was heard: then another key may have opened it on an old text. */
  private isEarly = false;
  private cell: Promise<NativeElement | null> = Promise.resolve(null);

  constructor(
    private readonly sheet: Ref,
    private readonly placement: Promise<Placement | undefined>,
  ) {
    super();
  }

  get isOpen(): boolean {
    return this.events > 0;
  }

  takes(ref: Ref): boolean {
    if (ref[0] !== this.sheet[0] || this.events >= OPENING_EVENTS) return false;
    if (++this.events === OPENING_EVENTS) this.cell = this.open(ref).catch(() => null);
    return true;
  }

  async result(letters: number): Promise<DirectText | null> {
    const element = await this.cell;
    if (!element) return null;
    const find = async () => {
      if (Array.from(this.latest).length === letters) return this.latest;
      // The cell of a formula shows its result, which is not what was typed.
      const stored = this.shown.startsWith('=') ? '' : await this.stored(element).catch(() => '');
      return stored[0] === this.shown[0] ? stored : '';
    };
    const text = await this.typed(letters, find);
    return text === null && this.isEarly ? null : { element, text };
  }

  private async open(paragraph: Ref): Promise<NativeElement | null> {
    this.editor = paragraph;
    this.isEarly = this.keys === 0;
    void this.read();
    const placement = await this.placement;
    const cell = placement ? await editedCell(paragraph, this.sheet, placement) : null;
    this.bounds = cell?.bounds ?? null;
    return cell;
  }

  protected async textNow(): Promise<string | null> {
    return this.editor && wholeText(this.editor);
  }

  private async stored({ name, bounds }: NativeElement): Promise<string> {
    const cell = await cellAt(
      this.sheet,
      toProgram((await this.placement)!, { ...centerOf(bounds), x: bounds.x + 4 }),
    );
    return cell && (await nameOf(cell)) === name ? wholeText(cell) : '';
  }
}
