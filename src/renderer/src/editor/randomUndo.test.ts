import type { Annotation } from '@shared/annotations';
import type { StepState } from '@shared/records';
import { childrenOf } from '@shared/steptree';
import { expect, test, vi } from 'vitest';
import { addMarks } from '@/annotate/actions/marks';
import { annotate } from '@/annotate/store';
import { useDialogStore } from '@/components/dialogs';
import { GuideRepo } from '../../../../src/main/db/guides';
import { StepRepo } from '../../../../src/main/db/steps';
import { VersionRepo } from '../../../../src/main/db/versions';
import { picture } from '../../../../src/main/service/testService';
import { packageFromDb } from '../../../../src/main/transfer/guidePackage';
import { Importer } from '../../../../src/main/transfer/importer';
import { realCore } from '../../../../test/support/realCore';
import { editorActions } from './commands';
import { stepById, useEditor } from './store';

const sets = vi.hoisted(() => ({ refresh: (): unknown => 0 }));

/** Linked copies are refreshed when the test says, not after a while. */
vi.mock('../../../../src/main/service/changes', () => ({
  changeNotifier(announce: () => void, refresh: () => number) {
    sets.refresh = refresh;
    return <T>(result: T): T => {
      announce();
      return result;
    };
  },
}));

const editor = () => useEditor.getState();

type Spots = Map<string, unknown>;

const isLive = (state: StepState) => state.deletedAt === null;

/**
 * Everything the guide shows, under its place: a step, then its fields and pictures, then what lies in these. A
 * linked copy counts as one, since its steps change with its set.
 */
function spotsOf(states: StepState[]): Spots {
  const spots: Spots = new Map();
  const add = (place: string, value: object) => {
    spots.set(place, 'there');
    for (const [name, field] of Object.entries(value)) {
      if (!Array.isArray(field)) spots.set(`${place} ${name}`, JSON.stringify(field));
      else for (const member of field) add(`${place} ${name} ${member.id}`, member);
    }
  };
  for (const state of states.filter(isLive)) {
    const { id, status, skipped, title, description, settings, imagePath, annotations, crop } = state;
    if (settings.sharedFrom) spots.set(`copy ${settings.sharedFrom.insertId}`, 'there');
    else {
      add(id, { status, skipped, ...(title !== undefined && { title, description }), ...settings });
      if (imagePath) add(`${id} ${imagePath}`, { annotations, crop });
    }
  }
  return spots;
}

/** The steps whose parent differs, or whose order with a sibling does. */
function movedBetween(a: StepState[], b: StepState[]): Set<string> {
  const [before, after] = [childrenOf(a.filter(isLive)), childrenOf(b.filter(isLive))];
  const moved = new Set([...after.values()].flat());
  for (const [parent, list] of after) {
    const siblings = (before.get(parent) ?? []).filter((id) => list.includes(id));
    const common = list.filter((id) => siblings.includes(id));
    for (const [place, id] of common.entries()) {
      const earlier = new Set(siblings.slice(0, siblings.indexOf(id)));
      const same = earlier.size === place && common.slice(0, place).every((other) => earlier.has(other));
      if (same) moved.delete(id);
    }
  }
  return moved;
}

/** What the guide shows, and in which order. */
const contentOf = (states: StepState[]) => [spotsOf(states), childrenOf(states.filter(isLive))];

test.each([1, 2])(
  'undo and redo change what they name and nothing else, whatever came meanwhile (seed %i)',
  { timeout: 120_000 },
  async (seed) => {
    let random = seed * 7919;
    function pick<T>(choices: readonly T[]): T {
      random = (random * 48_271) % 2_147_483_647;
      return choices[random % choices.length]!;
    }
    let words = 0;
    const word = () => `old${++words}`;

    const core = realCore();
    core.screen.text = 'Write to sam@example.com';
    const { db, files } = core;
    const versions = new VersionRepo(db, new GuideRepo(db), new StepRepo(db));
    const importer = new Importer(db, files, versions);
    useEditor.setState(useEditor.getInitialState(), true);
    const { id: guideId } = await api.guides.create({ title: 'Guide' });
    const set = await api.guides.create({ title: 'Set' });
    await api.guides.update(set.id, { settings: { reusable: true } });
    await api.steps.create(set.id, { title: 'Shared' });
    for (let count = 0; count < 6; count++) await api.steps.create(guideId, { title: word() });
    await editor().open(guideId);

    const states = () => api.steps.snapshot(guideId, { text: true });
    const ordinary = () => editor().steps.filter((step) => !step.settings.sharedFrom);
    /** Changes that meet are those that can harm one another. */
    const some = () => pick(ordinary().slice(0, 3));
    const copies = () => editor().steps.flatMap((step) => step.settings.sharedFrom?.insertId ?? []);
    const inSet = () => api.steps.list(set.id);

    const edits: (() => Promise<unknown>)[] = [
      () => editorActions.addStep(pick(['end', { before: some().id }])),
      () => editorActions.addImageBytes([picture(words)], { before: some().id }),
      () => editorActions.trash([some().id]),
      () => editorActions.trash([some().id, some().id]),
      () => editorActions.rearrange(pick(['up', 'down', 'indent', 'outdent']), [some().id]),
      async () => {
        const [target, ...moved] = [some().id, some().id, pick(ordinary()).id];
        if (!moved.includes(target) && stepById(target)?.parentId === null)
          await editorActions.move(moved, { kind: pick(['before', 'after']), id: target });
      },
      () => editorActions.setStatus(pick(['todo', 'done']), [some().id]),
      () => editorActions.toggleSkip([some().id]),
      () => editorActions.duplicate([some().id]),
      () => editorActions.addCallout(some().id, 'info'),
      () => editorActions.addBranch(some().id),
      () => editorActions.updateCallouts(some(), (callouts) => callouts.slice(1), 'Remove callout'),
      () => editorActions.setAltText(some(), word()),
      async () => {
        const step = ordinary().find(({ imagePath }) => imagePath);
        if (!step) return;
        await annotate().open(step.id);
        const mark = { kind: 'text', id: word(), x: words, y: 0, text: word() } as Annotation;
        addMarks([mark]);
        await annotate().close();
      },
      () => editorActions.scan([some().id]),
      () => editorActions.clearBlurs([some().id]),
      () => editorActions.removeImage(some().id),
      async () => {
        const gone = editor().trash;
        if (gone.length > 0) await editorActions.restore([pick(gone).id]);
      },
      () => editorActions.insertShared(set.id, { before: some().id }),
      async () => {
        const linked = copies();
        if (linked.length > 0)
          await pick([editorActions.unlinkShared, editorActions.removeShared])(pick(linked));
      },
      async () => {
        const made = editorActions.makeReusable([some().id]);
        useDialogStore.getState().dialog!.resolve('Set' as never);
        await made;
      },
      () =>
        editor().mutate('AI step text', () => api.steps.update(some().id, { title: word() }), { text: true }),
    ];
    const outside: (() => Promise<unknown>)[] = [
      () => api.steps.create(guideId, { title: word() }),
      async () => {
        const [captured] = await api.steps.addImages(guideId, [picture(words)], some().id);
        await core.scan.scan(captured!.id, true);
      },
      () => api.steps.update(some().id, { title: word() }),
      () =>
        editorActions.updateCallouts(some(), (callouts) =>
          callouts.map((callout) => ({ ...callout, title: word() })),
        ),
      async () => {
        const [find, replacement] = pick([
          ['old', 'new'],
          ['new', 'old'],
        ]) as [string, string];
        const query = { find, matchCase: true, wholeWord: false };
        const scope = { kind: 'guides' as const, ids: [guideId] };
        const { guides } = await api.replace.find(query, scope, replacement);
        const keys = guides.flatMap((guide) => guide.matches.map((match) => match.key));
        await api.replace.apply(query, replacement, scope, keys);
      },
      () => api.versions.create(guideId, 'Saved'),
      async () => {
        const saved = await api.versions.list(guideId);
        if (saved.length > 0) await api.versions.restore(pick(saved).id);
      },
      async () => {
        const pkg = packageFromDb(db, guideId);
        const source = { key: '', source: 'dovra' as const, file: '', pkg, image: async () => null };
        await importer.bringIn(source, 'revision', { into: guideId });
      },
      () => api.steps.create(set.id, { title: 'More' }),
      async () => api.steps.update((await inSet())[0]!.id, { title: word() }),
      async () => {
        const gone = editor().trash;
        if (gone.length > 0) await api.steps.purge([pick(gone).id]);
      },
    ];

    async function press(kind: 'undo' | 'redo'): Promise<void> {
      const entry = editor()[`${kind}Stack`].at(-1);
      const before = await states();
      useDialogStore.setState({ toasts: [] });
      await editor()[kind]();
      const after = await states();
      const said = useDialogStore.getState().toasts.map((toast) => toast.message);
      if (!entry) return expect(after).toEqual(before);
      expect(said).toEqual([`${kind === 'undo' ? 'Undid' : 'Redid'}: ${entry.label}`]);
      if (entry.before !== entry.after) expect(contentOf(after), entry.label).not.toEqual(contentOf(before));
      const [from, to] = kind === 'undo' ? [entry.after, entry.before] : [entry.before, entry.after];
      const [start, end, shown, left] = [from, to, before, after].map(spotsOf) as [
        Spots,
        Spots,
        Spots,
        Spots,
      ];
      const differs = (spot: string) => shown.get(spot) !== left.get(spot);
      for (const spot of [...shown.keys(), ...left.keys()].filter(differs)) {
        // What lies in something that comes or goes does so with it.
        const parts = spot.split(' ');
        const owner = parts.map((_, last) => parts.slice(0, last + 1).join(' ')).find(differs)!;
        const made = [owner, shown.get(owner), left.get(owner)];
        expect(made, entry.label).toEqual([owner, start.get(owner), end.get(owner)]);
      }
      const own = movedBetween(from, to);
      const isOrdinary = (id: string) => from.some((state) => state.id === id && !state.settings.sharedFrom);
      const moved = [...movedBetween(before, after)].filter(isOrdinary);
      expect(moved.filter((id) => !own.has(id))).toEqual([]);
    }

    for (let round = 0; round < 150; round++) {
      if (ordinary().length < 3) await api.steps.create(guideId, { title: word() });
      await editor().reload();
      const action = pick(['edit', 'edit', 'outside', 'undo', 'undo', 'redo', 'there and back']);
      const [before, { undoStack }] = [await states(), editor()];
      if (action === 'undo' || action === 'redo') await press(action);
      else await pick(action === 'outside' ? outside : edits)();
      const made = editor().undoStack.at(-1);
      if (action === 'there and back' && made && !undoStack.includes(made)) {
        const [after, { label }] = [await states(), made];
        await press('undo');
        if (label !== 'Make steps reusable')
          expect(contentOf(await states()), label).toEqual(contentOf(before));
        await press('redo');
        expect(contentOf(await states()), label).toEqual(contentOf(after));
      }
      if (pick([true, false])) sets.refresh();
      await editor().reload();
    }
  },
);
