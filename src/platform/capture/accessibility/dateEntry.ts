import type { PhysicalRect } from '../../types';
import type { NativeElement } from '../types';
import type { Ref } from './bus';
import { DirectEntry, type DirectText } from './directEntry';
import { describeElement } from './element';
import type { Placement } from './placement';
import { ROLE } from './roles';
import { attributesOf, childrenOf, nameOf, parentOf, roleOf, sameRef } from './tree';

/** Between a part of the date and its field. */
const DEEPEST = 4;
/** The number nought has two digits. */
const NOT_FILLED = '0';
const SEPARATED = /^\d+[^\d\p{L}]/u;

export interface DateField {
  /** The number that has the keyboard. */
  part: Ref;
  element: NativeElement;
  /** Its numbers and what stands between them. */
  parts: readonly Ref[];
}

/** The date or time field of a web page in which this number stands. */
export async function dateFieldAround(part: Ref, placement: Placement): Promise<DateField | null> {
  const row = await parentOf(part);
  let field = row;
  for (let step = 0; (await roleOf(field)) !== ROLE.dateEditor; step++) {
    if (step === DEEPEST) return null;
    field = await parentOf(field);
  }
  return { part, element: await describeElement(field, placement), parts: await childrenOf(row) };
}

/** Typing into such a field. The keyboard moves on from number to number by itself. */
export class DateEntry extends DirectEntry {
  readonly isOpen = true;
  readonly bounds: PhysicalRect;

  constructor(private readonly field: DateField) {
    super();
    this.bounds = field.element.bounds;
  }

  takes(ref: Ref): boolean {
    return this.field.parts.some((part) => sameRef(part, ref));
  }

  async result(): Promise<DirectText> {
    await this.read();
    return { element: this.field.element, text: this.latest || null };
  }

  protected async textNow(): Promise<string | null> {
    const shown = await Promise.all(this.field.parts.map(shownBy));
    const text = shown.join('');
    // Firefox does not tell what stands between the numbers.
    return shown.includes(NOT_FILLED) || !SEPARATED.test(text) ? null : text;
  }
}

const shownBy = async (part: Ref) => (await attributesOf(part)).valuetext ?? (await nameOf(part));
