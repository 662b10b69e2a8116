import type { Crop, ImportedImage } from '../document';
import { child, descendants, isElement, type XmlElement } from '../xml';

/** By their first bytes: Word also stores pictures under names such as "image1.tmp". */
const SIGNATURES: [RegExp, string][] = [
  [/^\x89PNG/, 'image/png'],
  [/^\xff\xd8\xff/, 'image/jpeg'],
  [/^GIF8/, 'image/gif'],
  [/^BM/, 'image/bmp'],
  [/^RIFF.{4}WEBP/s, 'image/webp'],
];

function typeOf(bytes: Uint8Array): string | undefined {
  const start = String.fromCharCode(...bytes.subarray(0, 12));
  return SIGNATURES.find(([signature]) => signature.test(start))?.[1];
}

/** `whole` is what a bare number is a share of. A negative share pads the picture and hides nothing. */
function cropOf(element: XmlElement | undefined, sides: string[], whole: number): Crop | undefined {
  const [left = 0, top = 0, right = 0, bottom = 0] = sides.map((side) => {
    const value = element?.attrs.get(side) ?? '';
    const unit = value.endsWith('%') ? 100 : value.endsWith('f') ? 65_536 : whole;
    return Math.min(1, Math.max(0, Number.parseFloat(value) / unit || 0));
  });
  return left || top || right || bottom ? { left, top, right, bottom } : undefined;
}

const EMU_PER_POINT = 12_700;
/** In points. A long strip may well be a screenshot. */
const ICON = { width: 60, height: 40 };

function sizeInStyle(shape: XmlElement): [number, number] {
  const [width = Number.NaN, height = Number.NaN] = ['width', 'height'].map((side) =>
    Number(new RegExp(`(?:^|;)\\s*${side}:([\\d.]+)pt`).exec(shape.attrs.get('style') ?? '')?.[1]),
  );
  return [width, height];
}

/** Whether a run shows no more than icons, as between the words of a sentence. */
export function isIcon(run: XmlElement): boolean {
  const sizes = [
    ...descendants(run, 'wp:extent').map(({ attrs }): [number, number] => [
      Number(attrs.get('cx')) / EMU_PER_POINT,
      Number(attrs.get('cy')) / EMU_PER_POINT,
    ]),
    ...descendants(run, 'v:shape').map(sizeInStyle),
  ].filter(([width, height]) => width > 0 && height > 0);
  return sizes.length > 0 && sizes.every(([width, height]) => width < ICON.width && height < ICON.height);
}

/** The pictures that a document uses. Each is kept once for each way it is cropped. */
export class Pictures {
  readonly images: ImportedImage[] = [];
  private readonly indexes = new Map<string, number>();
  private readonly targets: Map<string | undefined, string | undefined>;

  constructor(
    private readonly files: Map<string, Uint8Array>,
    relationships: XmlElement,
  ) {
    this.targets = new Map(
      descendants(relationships, 'Relationship').map(({ attrs }) => [attrs.get('Id'), attrs.get('Target')]),
    );
  }

  /** The indexes of the pictures below an element. */
  inside(element: XmlElement): number[] {
    const found: number[] = [];
    for (const node of element.children.filter(isElement)) {
      const index = this.shownBy(node, element);
      if (index !== undefined) found.push(index);
      found.push(...this.inside(node));
      // The other versions of a drawing repeat its pictures for older programs.
      if (element.name === 'mc:AlternateContent' && found.length > 0) break;
    }
    return found;
  }

  private shownBy(node: XmlElement, parent: XmlElement): number | undefined {
    if (node.name === 'a:blip') {
      const crop = cropOf(child(parent, 'a:srcRect'), ['l', 't', 'r', 'b'], 100_000);
      return this.resolve(node.attrs.get('r:embed'), crop);
    }
    if (node.name !== 'v:imagedata') return undefined;
    const crop = cropOf(node, ['cropleft', 'croptop', 'cropright', 'cropbottom'], 1);
    return this.resolve(node.attrs.get('r:id'), crop);
  }

  private resolve(id: string | undefined, crop: Crop | undefined): number | undefined {
    const target = id && this.targets.get(id);
    if (!target) return undefined;
    const path = target.startsWith('/') ? target.slice(1) : `word/${target.replace(/^\.\//, '')}`;
    const bytes = this.files.get(path);
    const mime = bytes && typeOf(bytes);
    if (!mime) return undefined;
    const key = JSON.stringify([path, crop]);
    if (!this.indexes.has(key)) {
      this.indexes.set(key, this.images.length);
      this.images.push({ bytes, mime, ...(crop && { crop }) });
    }
    return this.indexes.get(key);
  }
}
