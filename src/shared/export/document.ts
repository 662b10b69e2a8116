import type { BlockPosition, BlockType } from '../records';

/** A guide as the exporters read it: texts with their placeholders filled, steps in outline order. */
export interface ExportDocument {
  guideId: string;
  title: string;
  introHtml: string;
  introMarkdown: string;
  introText: string;
  /** The export date as the person writes dates. */
  date: string;
  steps: ExportStep[];
}

export interface ExportStep {
  id: string;
  /** Outline number such as "2.1"; empty for a content block. */
  number: string;
  depth: number;
  title: string;
  html: string;
  markdown: string;
  text: string;
  /** A section of text only. */
  content: boolean;
  newPage: boolean;
  blocks: ExportCallout[];
  image: ExportImageRef | null;
  alt: string;
  branches: ExportBranch[];
  hotspot: Hotspot | null;
}

export interface ExportCallout {
  type: BlockType;
  position: BlockPosition;
  title: string;
  html: string;
  markdown: string;
}

export interface ExportBranch {
  label: string;
  /** Null for the end of the guide. */
  target: { id: string; number: string; title: string } | null;
}

export interface ExportImageRef {
  /** Relative path inside the export. */
  name: string;
  width: number;
  height: number;
}

/** Where to point in the picture, as shares (0 to 1) of its width and height. */
export interface Hotspot {
  x: number;
  y: number;
  width: number;
  height: number;
}
