import {
  PDFArray,
  PDFDict,
  type PDFDocument,
  PDFHexString,
  PDFName,
  type PDFObject,
  PDFRef,
  PDFString,
} from '@cantoo/pdf-lib';

const DEEPEST_NODE = 20;

export const entry = (dict: PDFDict, name: string) => dict.get(PDFName.of(name));

export function decoded(object: PDFObject | undefined): string | null {
  if (object instanceof PDFName || object instanceof PDFString || object instanceof PDFHexString)
    return object.decodeText();
  return null;
}

/** The places that links of the document name. */
function namedDestinations({ context, catalog }: PDFDocument): Map<string, PDFObject> {
  const found = new Map<string, PDFObject>();
  const dests = context.lookup(entry(catalog, 'Dests'));
  if (dests instanceof PDFDict) for (const [name, at] of dests.entries()) found.set(name.decodeText(), at);

  const visit = (object: PDFObject | undefined, depth: number): void => {
    const node = context.lookup(object);
    if (!(node instanceof PDFDict) || depth > DEEPEST_NODE) return;
    const names = context.lookup(entry(node, 'Names'));
    if (names instanceof PDFArray)
      for (let at = 0; at + 1 < names.size(); at += 2) {
        const name = decoded(context.lookup(names.get(at)));
        if (name !== null) found.set(name, names.get(at + 1));
      }
    const kids = context.lookup(entry(node, 'Kids'));
    if (kids instanceof PDFArray) for (const kid of kids.asArray()) visit(kid, depth + 1);
  };
  const names = context.lookup(entry(catalog, 'Names'));
  if (names instanceof PDFDict) visit(entry(names, 'Dests'), 0);
  return found;
}

/** Tells the page that a destination lies on, from 1; 0 when it leads nowhere. */
export function pageFinder(document: PDFDocument): (destination: PDFObject | undefined) => number {
  const { context } = document;
  const pages = new Map(document.getPages().map(({ ref }, index) => [ref.toString(), index + 1]));
  const named = namedDestinations(document);
  return (destination) => {
    let place = context.lookup(destination);
    const name = decoded(place);
    if (name !== null) place = context.lookup(named.get(name));
    if (place instanceof PDFDict) place = context.lookup(entry(place, 'D'));
    const page = place instanceof PDFArray ? place.get(0) : undefined;
    return page instanceof PDFRef ? (pages.get(page.toString()) ?? 0) : 0;
  };
}
