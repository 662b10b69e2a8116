import { changedSop, emptySop, type SopInfo } from '@shared/export/sop';
import type { GuidePatch } from '@shared/library';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Pick, picker } from '../../../../../test/support/cloudService/unsteady';
import { createGuideStore } from './guideStore';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const TABLES = ['revisions', 'signoff'] as const;
type Table = (typeof TABLES)[number];

/** The cell that the person types in, and that an approval signs. */
const CELL = { revisions: 'change', signoff: 'name' };
const BLANK = {
  revisions: { revision: '', date: '', author: '', change: '' },
  signoff: { role: '', name: '', date: '' },
};

const rowsIn = (sop: SopInfo, table: Table): Record<string, string>[] =>
  sop[table].map((row) => ({ ...row }));
const wordsIn = (value: unknown, kind: 'typed' | 'signed') =>
  (JSON.stringify(value).match(/[a-z]+\d+/g) ?? []).filter((word) => word.startsWith(kind)).sort();

/** Signs the first row without a name, or else a new one. */
function approve(sop: SopInfo, name: string): SopInfo {
  const signed = TABLES.map((table) => {
    const rows = rowsIn(sop, table);
    const free = rows.findIndex((row) => !row[CELL[table]]);
    const place = free < 0 ? rows.length : free;
    rows[place] = { ...(rows[place] ?? BLANK[table]), [CELL[table]]: name, date: 'today' };
    return [table, rows];
  });
  return { ...sop, ...Object.fromEntries(signed) };
}

/** A core that answers in the order asked, after a while. */
function slowCore(stored: SopInfo) {
  const core = { stored, delay: 0, isFull: false, saving: 0 };
  let last = 0;
  const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time));
  const answer = async (work?: () => void) => {
    last = Math.max(last, Date.now() + core.delay);
    await pause(last - Date.now());
    work?.();
    const guide = { settings: { sop: core.stored } };
    await pause(core.delay);
    return guide;
  };
  const update = async (_id: string, { settings, knownSop }: GuidePatch) => {
    if (core.isFull) throw new Error('Disk full');
    core.saving++;
    await answer(() => {
      core.stored = changedSop(core.stored, settings!.sop!, knownSop);
    });
    core.saving--;
  };
  vi.stubGlobal('api', { guides: { get: () => answer(), update }, steps: { list: async () => [] } });
  return core;
}

async function typeDuringApprovals(pick: Pick) {
  const reader = { role: 'Read by', name: 'Vera', date: '' };
  const core = slowCore({
    ...emptySop,
    signoff: pick([emptySop.signoff, [...emptySop.signoff, reader]]),
    revisions: pick([[], [{ ...BLANK.revisions, revision: '1' }]]),
  });
  const now = createGuideStore('guide').getState;
  void now().load();
  await vi.runAllTimersAsync();

  let count = 0;
  let table: Table = 'signoff';
  /** The row with the cursor. */
  let place = -1;
  let approved = core.stored;
  const typed = new Set<string>();
  const signatures: string[] = [];
  /** The tables that the person left with a change. */
  const changed = new Set<Table>();

  const newWord = () => {
    const word = `typed${++count}`;
    typed.add(word);
    return word;
  };
  const write = (change: (text: string) => string) => {
    const rows = rowsIn(now().sop, table);
    const row = rows[place];
    if (row)
      now().editSop({ [table]: rows.with(place, { ...row, [CELL[table]]: change(row[CELL[table]]!) }) });
  };
  const leave = () => {
    for (const table of TABLES) if (wordsIn(now().sop[table], 'typed').length > 0) changed.add(table);
    place = -1;
    now().focus(null);
  };
  const actions = {
    leave,
    enter() {
      const next = pick(TABLES);
      if (next !== table) leave();
      table = next;
      now().focus(table);
      const free = rowsIn(now().sop, table).flatMap((row, index) => (row.date ? [] : index));
      place = free.length > 0 ? pick(free) : -1;
    },
    type: () => place >= 0 && write((text) => `${text} ${newWord()}`),
    undo: () => write((text) => text.replace(/ ?(typed\d+)$/, (_, word) => (typed.delete(word) ? '' : word))),
    add() {
      if (place < 0) return;
      const row = { ...BLANK[table], [CELL[table]]: newWord() };
      changed.add(table);
      now().editSop({ [table]: [...now().sop[table], row] });
    },
    remove() {
      if (place < 0) return;
      for (const word of wordsIn(now().sop[table][place], 'typed')) typed.delete(word);
      changed.add(table);
      now().editSop({ [table]: rowsIn(now().sop, table).toSpliced(place, 1) });
      place = -1;
    },
    approve() {
      signatures.push(`signed${++count}`);
      core.stored = approved = approve(core.stored, signatures.at(-1)!);
      void now().load();
    },
    slowDown() {
      core.delay = pick([0, 0, 30, 300, 1000]);
      core.isFull = pick([true, false, false]);
    },
  };
  for (let step = 0; step < 25; step++) {
    pick([...Object.values(actions), actions.type, actions.undo, actions.undo])();
    await vi.advanceTimersByTimeAsync(pick([0, 10, 100, 390, 450, 2000]));
  }
  core.isFull = false;
  const isSaving = core.saving > 0;
  now().flush();
  await vi.runAllTimersAsync();

  const { stored } = core;
  // A save that goes out while another is under way can't know of an approval that the other one met.
  const undone = TABLES.filter(
    (table) =>
      !isSaving && !changed.has(table) && wordsIn([stored[table], approved[table]], 'typed').length === 0,
  );
  return { stored, approved, undone, typed: [...typed].sort(), signatures: signatures.sort() };
}

test('approvals that arrive at any moment lose, double and mix nothing, and stay as they are where typing is undone', async () => {
  for (let seed = 1; seed <= 300; seed++) {
    const { stored, approved, undone, typed, signatures } = await typeDuringApprovals(picker(seed));
    const tables = TABLES.map((table) => rowsIn(stored, table));
    expect([seed, wordsIn(tables, 'typed')]).toEqual([seed, typed]);
    for (const rows of tables) {
      expect([seed, wordsIn(rows, 'signed')]).toEqual([seed, signatures]);
      const mixed = rows.filter(
        (row) => wordsIn(row, 'typed').length > 0 && wordsIn(row, 'signed').length > 0,
      );
      expect([seed, mixed]).toEqual([seed, []]);
    }
    for (const table of undone) expect([seed, stored[table]]).toEqual([seed, approved[table]]);
  }
});
