import type { Cover, Crop, ImportedImage, PictureEdits } from '../document';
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

const ANGLE_UNITS_PER_QUARTER = 90 * 60_000;

/** Small tilts are decoration and left out. */
function turnOf(picture: XmlElement | undefined): PictureEdits {
  const frame = child(child(picture, 'pic:spPr'), 'a:xfrm');
  const quarters = Math.round(Number(frame?.attrs.get('rot') ?? 0) / ANGLE_UNITS_PER_QUARTER);
  const [across, down] = ['flipH', 'flipV'].map((flip) =>
    ['1', 'true'].includes(frame?.attrs.get(flip) ?? ''),
  );
  return {
    flip: across || down ? { across: !!across, down: !!down } : undefined,
    quarterTurns: ((quarters % 4) + 4) % 4 || undefined,
  };
}

/** Hidden in Word's selection pane, which lists what does not stand in the text. */
function isHidden(node: XmlElement): boolean {
  const hidden = node.name === 'wp:anchor' && child(node, 'wp:docPr')?.attrs.get('hidden');
  return hidden === '1' || hidden === 'true' || /visibility:\s*hidden/.test(node.attrs.get('style') ?? '');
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

/** Where Word places it "in front of text", and so of the pictures there. */
export function isInFront({ name, attrs, children }: XmlElement): boolean {
  const wraps = children.filter(isElement).map((inner) => inner.name);
  if (name === 'wp:anchor')
    return wraps.includes('wp:wrapNone') && !/1|true/.test(attrs.get('behindDoc') ?? '');
  const style = attrs.get('style') ?? '';
  return /position:\s*absolute/.test(style) && !/z-index:\s*-/.test(style) && !wraps.includes('w10:wrap');
}

/** The pictures that a document uses. Each is kept once for each way it is edited. */
export class Pictures {
  readonly images: ImportedImage[] = [];
  private readonly indexes = new Map<string, number>();

  constructor(
    private readonly files: Map<string, Uint8Array>,
    /** The paths of the pictures by their ids. */
    private readonly targets: Map<string | undefined, string>,
    private readonly covers: Map<XmlElement, Cover[]>,
  ) {}

  /** The indexes of the pictures below an element. */
  inside(element: XmlElement, picture?: XmlElement): number[] {
    const found: number[] = [];
    for (const node of element.children.filter(isElement)) {
      if (isHidden(node)) continue;
      const index = this.shownBy(node, element, picture);
      if (index !== undefined) found.push(index);
      found.push(...this.inside(node, node.name === 'pic:pic' ? node : picture));
      // The other versions of a drawing repeat its pictures for older programs.
      if (element.name === 'mc:AlternateContent' && found.length > 0) break;
    }
    return found;
  }

  private shownBy(node: XmlElement, parent: XmlElement, picture?: XmlElement): number | undefined {
    if (node.name === 'a:blip') {
      const crop = cropOf(child(parent, 'a:srcRect'), ['l', 't', 'r', 'b'], 100_000);
      const covers = picture && this.covers.get(picture);
      return this.resolve(node.attrs.get('r:embed'), { crop, ...turnOf(picture), covers });
    }
    if (node.name !== 'v:imagedata') return undefined;
    const crop = cropOf(node, ['cropleft', 'croptop', 'cropright', 'cropbottom'], 1);
    return this.resolve(node.attrs.get('r:id'), { crop });
  }

  /** Not if its format is unknown, or if it is a link to another file. */
  canRead(id: string): boolean {
    const bytes = this.files.get(this.targets.get(id) ?? '');
    return !!bytes && !!typeOf(bytes);
  }

  private resolve(id: string | undefined, edits: PictureEdits): number | undefined {
    const path = this.targets.get(id) ?? '';
    const bytes = this.files.get(path);
    const mime = bytes && typeOf(bytes);
    if (!mime) return undefined;
    const isEdited = Object.values(edits).some((edit) => edit !== undefined);
    const key = JSON.stringify([path, edits]);
    if (!this.indexes.has(key)) {
      this.indexes.set(key, this.images.length);
      this.images.push({ bytes, mime, ...(isEdited && { edits }) });
    }
    return this.indexes.get(key);
  }
}
