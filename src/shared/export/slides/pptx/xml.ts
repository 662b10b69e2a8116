import { xmlText } from '../../../xmlText';
import { escapeHtml } from '../../richtext';
import type { Box } from '../slide';

export const OPEN_XML = 'http://schemas.openxmlformats.org';
export const DRAWING = `xmlns:a="${OPEN_XML}/drawingml/2006/main"`;

/** Every text of the deck passes through here, as content or as an attribute value. */
export const escapeXml = (text: string) => escapeHtml(xmlText(text));

/** The root element of a PresentationML part. */
export function root(name: string, content: string, attributes = ''): string {
  return (
    `<p:${name} ${DRAWING} xmlns:r="${OPEN_XML}/officeDocument/2006/relationships" ` +
    `xmlns:p="${OPEN_XML}/presentationml/2006/main" ${attributes}>${content}</p:${name}>`
  );
}

export const EMU_PT = 12_700;

const emu = (inches: number) => Math.round(inches * 72 * EMU_PT);

export function geometry([x, y, w, h]: Box, preset = 'rect'): string {
  return (
    `<a:xfrm><a:off x="${emu(x)}" y="${emu(y)}"/><a:ext cx="${emu(w)}" cy="${emu(h)}"/></a:xfrm>` +
    `<a:prstGeom prst="${preset}"><a:avLst/></a:prstGeom>`
  );
}

export function fill(color: string | undefined): string {
  return color ? `<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>` : '<a:noFill/>';
}

/** The tree itself has the id 1, so its shapes count from 2. */
export function shapeTree(shapes: string): string {
  const group = '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>';
  return `<p:spTree>${group}${shapes}</p:spTree>`;
}

const PLACEHOLDERS = {
  Title: 'type="title"',
  'Slide image': 'type="sldImg" idx="2"',
  Notes: 'type="body" idx="1"',
};

/** A shape that takes what it does not set itself from its layout or master. */
export function placeholder(id: number, name: keyof typeof PLACEHOLDERS, properties = '', text = ''): string {
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="${name}"/><p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr>` +
    `<p:nvPr><p:ph ${PLACEHOLDERS[name]}/></p:nvPr></p:nvSpPr><p:spPr>${properties}</p:spPr>${text}</p:sp>`
  );
}

/** A text body without formatting, one paragraph per line. */
export function plainBody(text: string): string {
  const lines = text.split(/\r?\n/).map((line) => `<a:p><a:r><a:t>${escapeXml(line)}</a:t></a:r></a:p>`);
  return `<p:txBody><a:bodyPr/>${lines.join('')}</p:txBody>`;
}
