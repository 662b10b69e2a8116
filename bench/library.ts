import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DB_FILE, type Db, nowIso, openDatabase } from '../src/main/db/database';
import { GuideRepo } from '../src/main/db/guides';
import { migrate } from '../src/main/db/migrations';
import { SearchIndex } from '../src/main/db/search';
import { StepRepo } from '../src/main/db/steps';
import { type Comparison, compare, timed } from './lib/compare';
import { type FilledLibrary, fillLibrary } from './lib/filledLibrary';

const folder = mkdtempSync(join(tmpdir(), 'dovra-bench-'));
try {
  const file = join(folder, DB_FILE);
  const db = openDatabase(file);
  migrate(db);
  let library: FilledLibrary | undefined;
  const filling = timed(() => {
    library = fillLibrary(db);
  });
  const indexing = timed(() => new SearchIndex(db).sync());
  console.log(
    `2,000 guides with 60,000 steps: filled in ${seconds(filling)}, indexed for search in ${seconds(indexing)},`,
    `${Math.round(statSync(file).size / 2 ** 20)} MB`,
  );
  measure(db, library!);
  db.close();
} finally {
  rmSync(folder, { recursive: true });
}

function seconds(time: number): string {
  return `${(time / 1000).toFixed(1)} s`;
}

function measure(db: Db, { largestGuide, words }: FilledLibrary): void {
  const guides = new GuideRepo(db);
  const steps = new StepRepo(db);
  const index = new SearchIndex(db);

  const listing = db.prepare(
    `SELECT *, (SELECT count(*) FROM steps WHERE guide_id = guides.id AND deleted_at IS NULL) AS step_count
     FROM guides ORDER BY updated_at DESC, id`,
  );
  const guide = db.prepare('SELECT * FROM guides WHERE id = ?');
  const stepsOf = db.prepare(
    `SELECT id, guide_id, parent_id, order_index, title, description, status, skipped, image_path,
       original_image_path, crop, click, annotations, settings, capture_meta, ocr_text, deleted_at,
       created_at, updated_at
     FROM steps WHERE guide_id = ? AND deleted_at IS NULL ORDER BY order_index, created_at`,
  );

  const foundGuides = db.prepare(
    `SELECT guide_id, snippet(search_guides, -1, '[', ']', '…', 14)
     FROM search_guides WHERE search_guides MATCH ? AND rank MATCH 'bm25(5.0, 1.0)' ORDER BY rank LIMIT 20`,
  );
  const foundSteps = db.prepare(
    `SELECT step_id, snippet(search_steps, 1, '[', ']', '…', 14), snippet(search_steps, 2, '[', ']', '…', 14)
     FROM search_steps WHERE search_steps MATCH ? AND rank MATCH 'bm25(6.0, 2.0, 1.0)' ORDER BY rank LIMIT 60`,
  );
  const search = (query: string) => [foundGuides.all(query), foundSteps.all(query)];

  const order = steps.treeItems(largestGuide).map((step) => step.id);
  const moved = order.slice(100, 150);
  const orderAfter = [...order.filter((id) => !moved.includes(id)), ...moved];
  const place = db.prepare('UPDATE steps SET order_index = @at WHERE id = @id AND order_index <> @at');
  const touch = db.prepare('UPDATE guides SET updated_at = ? WHERE id = ?');
  const write = (ids: string[]) => {
    db.exec('BEGIN');
    ids.forEach((id, at) => {
      place.run({ at, id });
    });
    touch.run(nowIso(), largestGuide);
    db.exec('COMMIT');
  };

  const comparisons: Comparison[] = [
    { name: 'List the library', app: () => guides.list(), bare: () => listing.all() },
    { name: 'Search one word', app: () => index.search(words[0]), bare: () => search(`"${words[0]}"*`) },
    {
      name: 'Search three words',
      app: () => index.search(words.join(' ')),
      bare: () => search(words.map((word) => `"${word}"*`).join(' ')),
    },
    {
      name: 'Search after a change',
      app: () => {
        touch.run(nowIso(), largestGuide);
        index.search(words[0]);
      },
      bare: () => {
        touch.run(nowIso(), largestGuide);
        search(`"${words[0]}"*`);
      },
    },
    {
      name: 'Open a guide of 300 steps',
      app: () => [guides.require(largestGuide), steps.list(largestGuide)],
      bare: () => [guide.get(largestGuide), stepsOf.all(largestGuide)],
    },
    {
      name: 'Move 50 of its steps, and back',
      app: () => {
        steps.move(moved, { kind: 'end' });
        steps.move(moved, { kind: 'after', id: order[99]! });
      },
      bare: () => {
        write(orderAfter);
        write(order);
      },
    },
  ];
  compare(comparisons, () => db.pragma('wal_checkpoint(TRUNCATE)'));
}
