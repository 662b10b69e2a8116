import { type GuideHit, HIT_START, type SearchResults, type StepHit } from '@shared/search';
import { pictureOf } from '@shared/stepPicture';
import type { Db } from './database';
import { type Row, toStep } from './rows';
import { updateSearchIndex, withSoundIndex } from './searchIndex';
import { partWords, unpartWords } from './searchTexts';

const MAX_WORDS = 12;
const MAX_GUIDES = 20;

/** Arguments of the full-text functions: the marks around a hit, what stands for left-out text, and the length. */
const MARKS = 'char(1), char(2)';
const SNIPPET = `${MARKS}, '…', 14`;

// A column can hold any kind of value, and pages show these as texts.
// Ordering by `rank` rather than by a function lets the snippets be made for the rows answered only.
const GUIDE_HITS = `
  SELECT guides.id AS guideId, CAST(guides.title AS TEXT) AS title, guides.folder_id AS folderId,
    snippet(search_guides, -1, ${SNIPPET}) AS snippet
  FROM search_guides JOIN guides ON guides.id = search_guides.guide_id
  WHERE search_guides MATCH ? AND rank MATCH 'bm25(5.0, 1.0)'
  ORDER BY rank LIMIT ?`;

const STEP_HITS = `
  SELECT steps.id AS stepId, steps.guide_id AS guideId,
    CAST(guides.title AS TEXT) AS guideTitle, CAST(steps.title AS TEXT) AS title,
    steps.image_path, steps.annotations, steps.crop, steps.settings, steps.updated_at, steps.guide_id,
    snippet(search_steps, 1, ${SNIPPET}) AS body,
    snippet(search_steps, 2, ${SNIPPET}) AS screen
  FROM search_steps
    JOIN steps ON steps.id = search_steps.step_id
    JOIN guides ON guides.id = steps.guide_id
  WHERE search_steps MATCH ? AND rank MATCH 'bm25(6.0, 2.0, 1.0)' AND steps.deleted_at IS NULL
  ORDER BY rank LIMIT ?`;

/** The full-text search over guides and steps. Nothing has to tell it of changes: each search looks for them. */
export class SearchIndex {
  constructor(private readonly db: Db) {}

  sync(): void {
    updateSearchIndex(this.db);
  }

  search(input: string, limit = 60): SearchResults {
    const query = ftsQuery(input);
    if (query === null) return { query: input, guides: [], steps: [] };
    return { query: input, ...withSoundIndex(this.db, () => this.find(query, limit)) };
  }

  private find(query: string, limit: number): Pick<SearchResults, 'guides' | 'steps'> {
    this.sync();
    const guides = this.db.prepare(GUIDE_HITS).all(query, MAX_GUIDES) as GuideHit[];
    const steps = this.db.prepare(STEP_HITS).all(query, limit) as StepRow[];
    return {
      guides: guides.map((hit) => ({ ...hit, snippet: unpartWords(hit.snippet) })),
      steps: steps.map(toStepHit),
    };
  }
}

type StepRow = Row & Omit<StepHit, 'picture' | 'snippet' | 'inScreenshot'> & { body: string; screen: string };

/** What the person wrote comes first; a snippet without a mark holds no hit. */
function toStepHit(row: StepRow): StepHit {
  const { body, screen, stepId, guideId, guideTitle, title } = row;
  const inBody = body.includes(HIT_START);
  const inScreenshot = !inBody && screen.includes(HIT_START);
  const snippet = unpartWords(inBody ? body : inScreenshot ? screen : '');
  return { stepId, guideId, guideTitle, title, picture: pictureOf(toStep(row)), snippet, inScreenshot };
}

/**
 * Every word has to begin a word of the record. Quoted, none can act as an operator, and the index parts it at its
 * signs as it parted the record's. Null without any word.
 */
function ftsQuery(input: string): string | null {
  const words = input
    .replace(/["\0]/g, ' ')
    .split(/\s+/)
    .filter((word) => /[\p{L}\p{N}]/u.test(word))
    .slice(0, MAX_WORDS);
  // A typed "Windows™" is indexed as "Windows", a normalised one is "WindowsTM".
  // Normalising makes quotation marks of others.
  const forms = (word: string) =>
    new Set([word, word.normalize('NFKC')].map((form) => partWords(form.replaceAll('"', ' '))));
  const terms = words.map((word) => `(${[...forms(word)].map((form) => `"${form}"*`).join(' OR ')})`);
  return terms.length ? terms.join(' AND ') : null;
}
