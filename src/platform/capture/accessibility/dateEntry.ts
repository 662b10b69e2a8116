import type { PhysicalRect } from '../../types';
import type { NativeElement } from '../types';
import { ask, type Ref } from './bus';
import { DirectEntry, type DirectText } from './directEntry';
import { describeElement } from './element';
import { CHILD, tidy } from './names';
import type { Placement } from './placement';
import { DATE_PARTS, rolesOf } from './roles';
import { attributesOf, childrenOf, isDateField, ofRoles, parentOf, sameRef } from './tree';

/** Between a part of the date and its field. */
const DEEPEST = 4;
/** The number nought has two digits. */
const NOT_FILLED = ['', '0', '--'];

export interface DateField {
  /** What has the keyboard. */
  part: Ref;
  element: NativeElement;
  parts: readonly Ref[];
  /** What stands around each of them. */
  signs: readonly string[];
}

/** The date or time field of a web page in which this number stands. */
export async function dateFieldAround(part: Ref, placement: Placement): Promise<DateField | null> {
  const row = await parentOf(part);
  let field = row;
  for (let step = 0; !(await isDateField(field)); step++) {
    if (step === DEEPEST) return null;
    field = await parentOf(field);
  }
  const [element, children, text] = await Promise.all([
    describeElement(field, placement),
    childrenOf(row),
    textOf(row),
  ]);
  const parts = await ofRoles(children, DATE_PARTS.flatMap(rolesOf));
  return { part, element, parts, signs: text.split(CHILD) };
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
    const { parts, signs } = this.field;
    const shown = await Promise.all(parts.map(shownBy));
    if (shown.some((text) => NOT_FILLED.includes(text))) return null;
    return tidy(signs.map((sign, index) => sign + (shown[index] ?? '')).join(''));
  }
}

const textOf = (ref: Ref) => ask<string>(ref, 'Text.GetText', 'ii', 0, -1);

const shownBy = async (part: Ref) => (await attributesOf(part)).valuetext ?? (await textOf(part));
