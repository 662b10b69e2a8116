import { type Parts, zipParts } from '../../office/zipParts';
import type { PictureFile } from '../../picture';
import { escapeXml, OPEN_XML } from './xml';

const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';

/** The links of one part to other parts and to web addresses. */
export class Relationships {
  private readonly entries: string[] = [];

  /** Returns the id by which the part refers to the target, a path relative to the part. */
  add(type: string, target: string): string {
    const group = type === 'core-properties' ? 'package/2006/relationships/metadata' : OFFICE_RELATIONS;
    return this.push(`Type="${OPEN_XML}/${group}/${type}" Target="${target}"`);
  }

  addLink(address: string): string {
    const type = `${OPEN_XML}/${OFFICE_RELATIONS}/hyperlink`;
    return this.push(`Type="${type}" Target="${escapeXml(address)}" TargetMode="External"`);
  }

  private push(attributes: string): string {
    const id = `rId${this.entries.length + 1}`;
    this.entries.push(`<Relationship Id="${id}" ${attributes}/>`);
    return id;
  }

  xml(): string {
    const entries = this.entries.join('');
    return `${DECLARATION}<Relationships xmlns="${OPEN_XML}/package/2006/relationships">${entries}</Relationships>`;
  }
}

const OFFICE_RELATIONS = 'officeDocument/2006/relationships';

/** Collects the parts of a file together with their content types. */
export class Package {
  private readonly parts: Parts = {};
  private readonly types: string[] = [];
  private pictures = 0;

  /** `type` is the content type between "application/vnd.openxmlformats-" and "+xml". */
  add(path: string, type: string, xml: string, links?: Relationships): void {
    this.put(path, `application/vnd.openxmlformats-${type}+xml`, DECLARATION + xml);
    if (links) this.parts[path.replace(/[^/]+$/, '_rels/$&.rels')] = links.xml();
  }

  /** Returns the picture's file name in "ppt/media". */
  addPicture({ bytes, mime }: PictureFile): string {
    this.pictures += 1;
    const name = `image${this.pictures}.${mime.replace('image/', '')}`;
    this.put(`ppt/media/${name}`, mime, bytes);
    return name;
  }

  private put(path: string, type: string, data: Parts[string]): void {
    this.parts[path] = data;
    this.types.push(`<Override PartName="/${path}" ContentType="${type}"/>`);
  }

  zip(links: Relationships): Uint8Array {
    const types =
      `${DECLARATION}<Types xmlns="${OPEN_XML}/package/2006/content-types">` +
      '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
      `<Default Extension="xml" ContentType="application/xml"/>${this.types.join('')}</Types>`;
    return zipParts({ '[Content_Types].xml': types, '_rels/.rels': links.xml(), ...this.parts });
  }
}

/** Relationships of the given types and targets, with the ids "rId1", "rId2" and so on. */
export function linksTo(...targets: [type: string, target: string][]): Relationships {
  const links = new Relationships();
  for (const [type, target] of targets) links.add(type, target);
  return links;
}
