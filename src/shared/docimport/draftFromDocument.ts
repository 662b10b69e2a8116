// Decides which of a document's blocks become the introduction, steps, sections and notes.
import type { BlockType } from '../records';
import type { DocumentBlock, HeadingBlock, ImportedDocument, ParagraphBlock } from './document';
import { type DraftStep, draftStep, type ImportDraft } from './draft';
import { joined, type Passage, passage, plain } from './passages';
import { captionIn, continued, UNTITLED } from './pictureTitle';
import { splitTitle } from './splitTitle';
import { BARE_LABEL, cleanText, NOTE_RE, NUM_HEADING, noteType, paragraph, STEP_START } from './text';

const STEP_RE = new RegExp(`${STEP_START.source}\\s*(?<words>\\S.*)$`, 'u');
const INTRO_HEADING = /^(?:introduction|overview|summary|about this (?:guide|document|procedure))$/i;
const SKIP_HEADING = /^(?:table of )?contents$/i;
/** What an entry of a list of contents names: "Open the valve ........ 4" */
const CONTENTS_ENTRY = /^(.+?) ?(?:\. ?){5}/;

const FIGURE = /^\s*(?:fig(?:ure|ura)?|abb(?:ildung)?|[图圖図])\.?\s*\d/i;

/** Authors often end a line with a break, to make room for its picture. */
const numbered = (text: string) => STEP_RE.exec(text.trimEnd()) ?? NUM_HEADING.exec(text.trimEnd());
/** A step's title without its number, and what is left of the line. */
const titleOf = (line: string) => splitTitle(numbered(line)?.groups?.words ?? line);
const isStepParagraph = ({ list, text }: ParagraphBlock) => list?.ordered || STEP_RE.test(text.trimEnd());
const isStep = (block: DocumentBlock) =>
  block.kind === 'para' ? isStepParagraph(block) : block.kind === 'heading' && numbered(block.text);

/** Whether lines are numbered as captions are: "1 Open it", "2 Close it". Other numbers belong to their sentences. */
function areCounted(blocks: DocumentBlock[]): boolean {
  const numbers = blocks.flatMap(
    (block) => (block.kind === 'para' && numbered(block.text)?.groups?.number) || [],
  );
  return numbers.length > 1 && numbers.every((number, at) => Number(number) === at + 1);
}

interface OpenStep extends DraftStep {
  /** The description, paragraph by paragraph. */
  parts: Passage[];
  /** How much was there when text went on below the picture: the rest belongs to the next picture. */
  own?: { parts: number; notes: number };
}

const isCaption = (block: DocumentBlock) => block.kind === 'para' && block.caption;

/** Takes for captions only those lines right below a picture, with the style or a text such as "Figure 3". */
function withCaptions(blocks: DocumentBlock[]): DocumentBlock[] {
  let belowPicture = false;
  return blocks.map((block) => {
    const caption = belowPicture && block.kind === 'para' && (block.caption || FIGURE.test(block.text));
    belowPicture = caption || block.kind === 'image';
    return block.kind === 'para' ? { ...block, caption } : block;
  });
}

/** The headings of lists of contents, whatever their language: the next line names another heading. */
function contentsAmong(blocks: DocumentBlock[]): Set<DocumentBlock> {
  const headings = new Set(blocks.map((block) => (block.kind === 'heading' ? block.text : null)));
  const isEntry = (block?: DocumentBlock) => {
    const entry = block?.kind === 'para' && CONTENTS_ENTRY.exec(block.text);
    return !!entry && headings.has(entry[1]!);
  };
  return new Set(blocks.filter((_, at) => isEntry(blocks[at + 1])));
}

/** A heading or step with what follows it. */
function toSections(blocks: DocumentBlock[]): DocumentBlock[][] {
  const sections: DocumentBlock[][] = [[]];
  for (const block of blocks) {
    if (block.kind === 'heading' || isStep(block)) sections.push([]);
    sections.at(-1)!.push(block);
  }
  return sections;
}

/** The kinds of block that a section begins and ends with, apart from its title and captions. */
function endsOf(section: DocumentBlock[]) {
  const content = section.filter((block) => !isCaption(block) && block.kind !== 'heading' && !isStep(block));
  return [content[0]?.kind, content.at(-1)?.kind];
}

/** Whether most sections with several pictures have their text above these, and none below the last. */
function hasTextAbove(sections: DocumentBlock[][]): boolean {
  const several = sections.filter((section) => section.filter(({ kind }) => kind === 'image').length > 1);
  const above = several.map(endsOf).filter(([first, last]) => first === 'para' && last === 'image');
  return above.length * 2 > several.length;
}

class DraftBuilder {
  private readonly steps: OpenStep[] = [];
  private readonly intro: Passage[] = [];
  private readonly hasSteps: boolean;
  private readonly prose: boolean;
  private readonly counted: boolean;
  private readonly contents: Set<DocumentBlock>;
  private current: OpenStep | null = null;
  private label: BlockType | null = null;
  private zone: 'normal' | 'intro' | 'skip' = 'normal';
  private aboveText: boolean;
  /** The section's text stands below its pictures, not above them. */
  private textBelow = false;
  /** A step that is not a section exists. */
  private begun = false;

  constructor(blocks: DocumentBlock[], belowTitle: boolean) {
    this.hasSteps = blocks.some(isStep);
    this.prose = !this.hasSteps && !blocks.some(({ kind }) => kind === 'heading');
    this.counted = areCounted(blocks);
    this.contents = contentsAmong(blocks);
    this.aboveText = !belowTitle && blocks.some(({ kind }) => kind !== 'image');
    const sections = toSections(withCaptions(blocks));
    const standsAbove = hasTextAbove(sections);
    for (const section of sections) {
      const [first, last] = endsOf(section);
      const isBelow = this.prose ? first === 'image' && !this.aboveText : first === 'image' || !standsAbove;
      // Where the last picture has text below it, so have the others. Prose may also begin with a logo and end
      // with a closing word, and so may a section whose fellows have their text above.
      this.textBelow = last === 'para' && isBelow;
      for (const block of section) this.add(block);
    }
  }

  draft(title: string): ImportDraft {
    const titles = new Set(this.steps.map((step) => paragraph(step.title)));
    return {
      title,
      introHtml: joined(this.intro.filter(({ html }) => !titles.has(html))),
      steps: this.steps.map(({ parts, own, ...step }) => ({ ...step, html: joined(parts) })),
    };
  }

  /** In prose, the line beside a picture titles its step. */
  private get titledBelow(): boolean {
    return this.prose && this.textBelow;
  }

  private captionTitle(line: string) {
    return this.counted ? titleOf(line) : splitTitle(line);
  }

  private add(block: DocumentBlock): void {
    if (block.kind !== 'image') this.aboveText = false;
    if (block.kind === 'image') this.addPicture(block.image);
    else if (block.kind === 'heading') this.addHeading(block);
    else this.addParagraph(block);
  }

  private start(text: string, fields: Partial<DraftStep> = {}): void {
    const { title, rest } = titleOf(text);
    this.open({ title, ...fields }, rest ? [plain(rest)] : []);
  }

  private open(fields: Partial<DraftStep>, parts: Passage[]): void {
    this.current = { ...draftStep(fields), parts };
    this.steps.push(this.current);
    this.begun ||= !fields.section;
    this.label = null;
  }

  private addPicture(image: number): void {
    const { current } = this;
    if (this.aboveText || this.zone === 'skip') return;
    if (current && !current.section && current.image === null) {
      current.image = image;
      return;
    }
    const { parts, notes } = this.takeTextAbove();
    const isContinued = current && !current.section && !this.titledBelow;
    const title = isContinued ? continued(current.title) : UNTITLED;
    const fields = { title, depth: current?.depth ?? 0, image, notes };
    if (parts.length > 0 && (this.prose || title === UNTITLED)) {
      const at = captionIn(parts);
      const caption = this.captionTitle(parts[at]!.text);
      fields.title = caption.title;
      parts.splice(at, 1, ...(caption.rest ? [plain(caption.rest)] : []));
    }
    this.open(fields, parts);
  }

  /** What belongs to a picture that starts a step, and not to the step before. */
  private takeTextAbove(): Pick<OpenStep, 'parts' | 'notes'> {
    const { current, intro } = this;
    if (!current && this.prose) return { parts: intro.splice(captionIn(intro)), notes: [] };
    if (!current?.own || this.textBelow) return { parts: [], notes: [] };
    return { parts: current.parts.splice(current.own.parts), notes: current.notes.splice(current.own.notes) };
  }

  private addHeading(heading: HeadingBlock): void {
    const text = cleanText(heading.text);
    this.zone = 'normal';
    if (SKIP_HEADING.test(text) || this.contents.has(heading)) this.zone = 'skip';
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
    if (this.zone === 'intro') this.intro.push(passage(block));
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
    const { current, intro } = this;
    const parts = current?.parts ?? intro;
    if (!current || current.image === null || block.caption || current.own) {
      parts.push(passage(block));
      return;
    }
    current.own = { parts: parts.length, notes: current.notes.length };
    if (this.titledBelow && current.title === UNTITLED) {
      const { title, rest } = this.captionTitle(block.text);
      current.title = title;
      if (rest) parts.push(plain(rest));
    } else parts.push(passage(block));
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
