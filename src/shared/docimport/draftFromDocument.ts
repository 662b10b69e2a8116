// Decides which of a document's blocks become the introduction, steps, sections and notes.
import type { BlockType } from '../records';
import type { DocumentBlock, HeadingBlock, ImportedDocument, ParagraphBlock } from './document';
import { type DraftStep, draftStep, type ImportDraft } from './draft';
import { splitTitle, TITLE_MAX } from './splitTitle';
import { BARE_LABEL, cleanText, NOTE_RE, noteType, paragraph, STEP_START } from './text';

const STEP_RE = new RegExp(`${STEP_START.source}\\s*(?<words>\\S.*)$`, 'i');
const NUM_HEADING = /^\s*(?<number>\d{1,3}(?:\.\d{1,3})*)[.)]?\s+(?<words>\S.*)$/;
const INTRO_HEADING = /^(?:introduction|overview|summary|about this (?:guide|document|procedure))$/i;
const SKIP_HEADING = /^(?:table of )?contents$/i;

/** Authors often end a line with a break, to make room for its picture. */
const numbered = (text: string) => STEP_RE.exec(text.trimEnd()) ?? NUM_HEADING.exec(text.trimEnd());
const isStepParagraph = ({ list, text }: ParagraphBlock) => list?.ordered || STEP_RE.test(text.trimEnd());
const isStep = (block: DocumentBlock) =>
  block.kind === 'para' ? isStepParagraph(block) : block.kind === 'heading' && numbered(block.text);

function richText({ list, html, text }: ParagraphBlock): string {
  const plain = paragraph(cleanText(text));
  return list ? `<ul><li>${plain}</li></ul>` : html || plain;
}

const joinParts = (parts: string[]) => parts.join('').replaceAll('</ul><ul>', '');

interface OpenStep extends DraftStep {
  /** The description, paragraph by paragraph. */
  parts: string[];
}

class DraftBuilder {
  private readonly steps: OpenStep[] = [];
  private readonly intro: string[] = [];
  private readonly hasSteps: boolean;
  private readonly prose: boolean;
  private current: OpenStep | null = null;
  /** A short line that titles the next picture. Until one comes it stays in the text, at `part`. */
  private caption: { text: string; part: number } | null = null;
  private label: BlockType | null = null;
  private zone: 'normal' | 'intro' | 'skip' = 'normal';
  private aboveText: boolean;
  /** A step that is not a section exists. */
  private begun = false;

  constructor(blocks: DocumentBlock[], belowTitle: boolean) {
    this.hasSteps = blocks.some(isStep);
    this.prose = !this.hasSteps && !blocks.some(({ kind }) => kind === 'heading');
    this.aboveText = !belowTitle && blocks.some(({ kind }) => kind !== 'image');
    for (const block of blocks) {
      if (block.kind !== 'image') this.aboveText = false;
      if (block.kind === 'image') this.addPicture(block.image);
      else if (block.kind === 'heading') this.addHeading(block);
      else this.addParagraph(block);
    }
  }

  draft(title: string): ImportDraft {
    const titles = new Set(this.steps.map((step) => paragraph(step.title)));
    return {
      title,
      introHtml: joinParts(this.intro.filter((part) => !titles.has(part))),
      steps: this.steps.map(({ parts, ...step }) => ({ ...step, html: joinParts(parts) })),
    };
  }

  private start(text: string, fields: Partial<DraftStep> = {}): void {
    const { title, rest } = splitTitle(numbered(text)?.groups?.words ?? text);
    this.open({ title, ...fields }, rest ? [paragraph(rest)] : []);
  }

  private open(fields: Partial<DraftStep>, parts: string[]): void {
    this.current = { ...draftStep(fields), parts };
    this.steps.push(this.current);
    this.begun ||= !fields.section;
    this.caption = null;
    this.label = null;
  }

  private addPicture(image: number): void {
    const { current, caption } = this;
    if (this.aboveText || this.zone === 'skip') return;
    if (caption) {
      (current?.parts ?? this.intro).splice(caption.part, 1);
      this.start(caption.text, { image });
    } else if (!current || current.section) this.start('Screenshot', { image });
    else if (current.image === null) current.image = image;
    else {
      const { title, depth } = current;
      const continued = `${title} (continued)`;
      if (continued.length <= TITLE_MAX) this.start(continued, { depth, image });
      else this.open({ title, depth, image }, []);
    }
  }

  private addHeading(heading: HeadingBlock): void {
    const text = cleanText(heading.text);
    this.zone = 'normal';
    if (SKIP_HEADING.test(text)) this.zone = 'skip';
    else if (INTRO_HEADING.test(text) && !this.begun) this.zone = 'intro';

    if (this.zone !== 'normal') this.current = null;
    else if (numbered(text))
      this.start(text, { depth: NUM_HEADING.exec(text)?.groups?.number?.includes('.') ? 1 : 0 });
    else if (!this.hasSteps) this.start(text);
    else if (this.steps.length || this.intro.length || heading.level <= 2)
      this.start(text, { section: true });
  }

  private addParagraph(block: ParagraphBlock): void {
    if (this.zone === 'skip') return;
    if (this.zone === 'intro') this.intro.push(richText(block));
    else if (isStepParagraph(block))
      this.start(block.text, { depth: block.list?.level && this.begun ? 1 : 0 });
    else if (!this.takeNote(cleanText(block.text))) this.addText(block);
  }

  private takeNote(text: string): boolean {
    if (!this.current) return false;
    const bare = BARE_LABEL.exec(text);
    const labelled = NOTE_RE.exec(text);
    if (bare) this.label = noteType(bare[1]!);
    else if (this.label) {
      this.current.notes.push({ type: this.label, title: '', text });
      this.label = null;
    } else if (labelled)
      this.current.notes.push({ type: noteType(labelled[1]!), title: '', text: labelled[2]! });
    else return false;
    return true;
  }

  private addText(block: ParagraphBlock): void {
    const text = cleanText(block.text);
    const parts = this.current?.parts ?? this.intro;
    if (this.prose && text.length <= TITLE_MAX) this.caption = { text, part: parts.length };
    parts.push(richText(block));
  }
}

export function draftFromDocument(document: ImportedDocument, fallbackTitle: string): ImportDraft {
  const blocks = document.blocks.filter((block) => block.kind !== 'para' || block.text.trim());
  let title = cleanText(document.title);
  const [first] = blocks;
  let belowTitle = false;
  if (first?.kind === 'heading') {
    const heading = cleanText(first.text);
    if (!title && first.level <= 1) title = heading;
    belowTitle = heading.toLowerCase() === title.toLowerCase();
    if (belowTitle) blocks.shift();
  }
  return new DraftBuilder(blocks, belowTitle).draft(title || fallbackTitle);
}
