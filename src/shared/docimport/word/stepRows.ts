import { childrenNamed, descendants, textOf, type XmlElement } from '../xml';

interface StepRows {
  /** Paragraphs that hold nothing but a row's number. */
  numbers: Set<XmlElement>;
  /** The paragraphs beside them, which say what to do. */
  steps: Set<XmlElement>;
}

const ROW_NUMBER = /^\s*(?:step\s*)?\d{1,3}\s*[.)]?\s*$/i;

const hasPicture = (table: XmlElement) =>
  ['a:blip', 'v:imagedata'].some((name) => descendants(table, name).length > 0);

/** Manuals often list their steps in a table: the number, what to do, the screenshot. */
export function stepRows(body: XmlElement): StepRows {
  const found: StepRows = { numbers: new Set(), steps: new Set() };
  for (const table of descendants(body, 'w:tbl').filter(hasPicture)) {
    for (const row of childrenNamed(table, 'w:tr')) {
      const [first, second] = childrenNamed(row, 'w:tc').map((cell) => descendants(cell, 'w:p'));
      const step = second?.[0];
      if (first?.length !== 1 || !step || !textOf(step).trim()) continue;
      const [number] = first as [XmlElement];
      // A number that Word counts itself is not among the texts.
      const isCounted = descendants(number, 'w:numPr').length > 0 && !textOf(number).trim();
      if (!isCounted && !ROW_NUMBER.test(textOf(number))) continue;
      found.numbers.add(number);
      found.steps.add(step);
    }
  }
  return found;
}
