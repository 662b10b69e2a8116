import { writeFile } from 'node:fs/promises';
import { isBlur } from '@shared/annotations';
import { turnStep } from '@shared/annotations/imageTransform';
import type { GuideMeStep } from '@shared/guideme';
import type { Step, StepState } from '@shared/records';
import { covers, sameRect } from '@shared/rects';
import { defaultSettings } from '@shared/settings';
import type { GuidePackage } from '@shared/transfer/package/guidePackage';
import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';
import { expect, test, vi } from 'vitest';
import { useDialogStore } from '@/components/dialogs';
import { GuideRepo } from '../../../../src/main/db/guides';
import { StepRepo } from '../../../../src/main/db/steps';
import { VersionRepo } from '../../../../src/main/db/versions';
import { RefreshRun } from '../../../../src/main/guideme/refreshRun';
import type { NativeModule } from '../../../../src/main/native';
import { line, picture } from '../../../../src/main/service/testService';
import { packageFromDb } from '../../../../src/main/transfer/guidePackage';
import { Importer } from '../../../../src/main/transfer/importer';
import { realCore } from '../../../../test/support/realCore';
import { addBlurs } from './addBlurs';
import { editorActions } from './commands';
import { useEditor } from './store';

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

/** What every picture shows, each in a line of its own. The first is found by every scan. */
const SECRETS = ['ada@example.com', 'Falcon', 'Otter'];

const placeOf = (secret: string) => ({
  x: 0,
  y: SECRETS.indexOf(secret) * 100,
  width: secret.length * 10,
  height: 20,
});

type Shown = Pick<StepState, 'imagePath' | 'annotations'>;

const isHidden = ({ annotations }: Shown, secret: string) =>
  annotations.some((mark) => isBlur(mark) && covers(mark, placeOf(secret)));

const SCREEN = { width: 2000, height: 1000 };

/** A picture that says to be as large as the screen. */
function screenshot(mark: number, { width, height } = SCREEN): Uint8Array {
  const bytes = Buffer.from(picture(mark));
  bytes.writeUInt32BE(width, 16);
  bytes.writeUInt32BE(height, 20);
  return bytes;
}

const lines = SECRETS.map((secret, place) => line(secret, place * 100));

/** Secrets by the step, the picture and the text. */
type Facts = Set<string>;

/** More of them, or others, can be tried with these variables. */
const { SEEDS = 5, SEED = 1 } = process.env;

test.each(Array.from({ length: Number(SEEDS) }, (_, place) => Number(SEED) + place))(
  'what was hidden stays hidden until somebody uncovers it, and then stays in sight (seed %i)',
  async (seed) => {
    let random = seed * 7919;
    function pick<T>(choices: readonly T[]): T {
      random = (random * 48_271) % 2_147_483_647;
      return choices[random % choices.length]!;
    }
    const core = realCore();
    core.screen.text = SECRETS.join('\n');
    useEditor.setState(useEditor.getInitialState(), true);
    const made = await api.guides.create({ title: 'Guide' });
    const other = await api.guides.create({ title: 'Other' });
    const guides = [made.id, other.id];
    await editor().open(made.id);

    let pictures = 0;
    const captured = new Set<string>();
    const hidden: Facts = new Set();
    const bare: Facts = new Set();
    const uncoveredInCopies: Facts = new Set();
    /** What anybody ever uncovered: its scan is over. */
    const decided: Facts = new Set();
    const log: string[] = [];
    const versions = new VersionRepo(core.db, new GuideRepo(core.db), new StepRepo(core.db));
    const importer = new Importer(core.db, core.files, versions);
    let file: { guideId: string; pkg: GuidePackage } | undefined;

    const fact = (id: string, file: string | null, secret: string) => `${id} ${file} ${secret}`;
    /** The steps of a set, from the ids of their linked copies. */
    const linksOf = async () =>
      (await all()).flatMap((copy) =>
        copy.settings.sharedFrom ? { copy, set: copy.settings.sharedFrom.guideId } : [],
      );
    const all = async () => (await Promise.all(guides.map((id) => api.steps.snapshot(id)))).flat();
    const some = () => pick(editor().steps);
    const shown = () => pick(editor().steps.filter(({ imagePath }) => imagePath));

    /** The image editor opens no linked copies. */
    const editable = () => pick(editor().steps.filter((step) => step.imagePath && !step.settings.sharedFrom));

    /** Somebody uncovers or hides it: what held before no longer does. */
    function decide(step: Shown & { id: string }, secret: string, hides: boolean): void {
      const key = fact(step.id, step.imagePath, secret);
      hidden.delete(key);
      bare.delete(key);
      if (hides) hidden.add(key);
      // Hidden anew in a copy, it may come back with what another copy hid in their set.
      else if (!linked.has(step.id) || !decided.has(key)) bare.add(key);
      decided.add(key);
      if (!hides) uncoveredInCopies.add(key);
      // Hidden in a set, it is hidden in all copies again, and hidden on a picture, also on those that were turned from it.
      else
        for (const other of [...bare]) {
          const isLinked = linked.has(step.id) || linked.has(other.split(' ')[0]!);
          if (other.endsWith(isLinked ? key.slice(step.id.length) : ` ${secret}`))
            if (isLinked || other.startsWith(step.id)) bare.delete(other);
        }
    }

    const shownBy = core.db.prepare('SELECT picture FROM hidden WHERE step_id = ?').pluck();

    /** What is searched for in a step is also hidden in its earlier pictures. */
    function decideHidden(step: Step, secret: string): void {
      for (const imagePath of shownBy.all(step.id) as string[]) decide({ ...step, imagePath }, secret, true);
    }

    /** Steps that are linked copies, or were. */
    const linked = new Set<string>();

    /** Copies start with what holds for their originals. */
    function inherit(from: string, to: string): void {
      if (linked.has(from)) linked.add(to);
      for (const facts of [hidden, bare, decided, uncoveredInCopies])
        for (const key of [...facts]) if (key.startsWith(from)) facts.add(to + key.slice(from.length));
    }

    const texts = core.db.prepare("SELECT id, concat(ocr_text, ' ', ocr_words) FROM steps").raw();

    async function check(): Promise<void> {
      const states = await all();
      const textOf = new Map(texts.all() as [string, string][]);
      for (const { id, settings } of states) if (settings.sharedFrom) linked.add(id);
      const live = new Set(states.flatMap(({ id, deletedAt }) => (deletedAt ? [] : id)));
      const hides = (file: string, secret: string) =>
        states.some((state) => state.imagePath === file && isHidden(state, secret)) ||
        [...hidden].some((key) => key.endsWith(` ${file} ${secret}`));
      // Steps that are gone or in the trash may hide what others do on the same picture.
      for (const key of bare) {
        const [id, file, secret] = key.split(' ') as [string, string, string];
        if (!live.has(id) && hides(file, secret)) bare.delete(key);
      }
      for (const state of states) {
        for (const secret of state.imagePath ? SECRETS : []) {
          const key = fact(state.id, state.imagePath, secret);
          const covered = isHidden(state, secret);
          const said = `seed ${seed}: ${secret} in ${state.id.slice(0, 3)} after ${log.slice(-8).join(' | ')}`;
          if (hidden.has(key)) expect(covered, `bare: ${said}`).toBe(true);
          if (bare.has(key)) expect(covered, `covered again: ${said}`).toBe(false);
          if (covered) hidden.add(key);
        }
        const blurs = state.annotations.filter(isBlur);
        // Drawn, found, and found in the turned picture.
        expect(blurs.length, log.join(' | ')).toBeLessThanOrEqual(3 * SECRETS.length);
        const text = textOf.get(state.id) as string;
        for (const secret of SECRETS)
          if (isHidden(state, secret)) expect(text, log.slice(-8).join(' | ')).not.toContain(secret);
      }
    }

    /** Linked copies follow their set, but for what was uncovered in them. */
    async function refreshCopies(): Promise<void> {
      for (const { copy, set } of await linksOf()) {
        const originals = (await api.steps.list(set)).filter(({ imagePath }) => imagePath === copy.imagePath);
        for (const secret of SECRETS)
          if (originals.some((step) => !isHidden(step, secret)))
            hidden.delete(fact(copy.id, copy.imagePath, secret));
        // Also on pictures that the set no longer shows.
        for (const { id } of await api.steps.list(set))
          for (const key of decided)
            if (key.startsWith(id) && !hidden.has(key)) hidden.delete(copy.id + key.slice(id.length));
      }
      sets.refresh();
      for (const { copy, set } of await linksOf()) {
        const originals = (await api.steps.list(set)).filter(({ imagePath }) => imagePath === copy.imagePath);
        for (const secret of originals.length > 0 && !copy.deletedAt ? SECRETS : []) {
          if (!originals.every((step) => isHidden(step, secret))) {
            hidden.delete(fact(copy.id, copy.imagePath, secret));
            continue;
          }
          const isExempt = uncoveredInCopies.has(fact(copy.id, copy.imagePath, secret));
          if (!isExempt)
            expect(
              isHidden(copy, secret),
              `bare in a copy: seed ${seed} ${secret} ${log.slice(-8).join(' | ')}`,
            ).toBe(true);
        }
      }
    }

    async function settle(): Promise<void> {
      for (const id of guides)
        for (let wait = 0; (await api.steps.queuedScans(id)) > 0; wait++) {
          expect(wait).toBeLessThan(10_000);
          await new Promise(setImmediate);
        }
      await refreshCopies();
      await check();
      for (const state of await all()) {
        const key = fact(state.id, state.imagePath, SECRETS[0]!);
        // What is linked, or was, looks as its set did.
        if (linked.has(state.id) || !captured.has(state.imagePath ?? '') || decided.has(key)) continue;
        expect(
          isHidden(state, SECRETS[0]!),
          `never hidden: seed ${seed} in ${state.id.slice(0, 3)} ${log.slice(-8).join(' | ')}`,
        ).toBe(true);
      }
    }

    /** What a change of these states shows or hides, it does on purpose. */
    function follow(from: StepState[], to: StepState[]): void {
      const before = new Map(from.map((state) => [state.id, state]));
      for (const state of to) {
        const old = before.get(state.id);
        for (const secret of state.imagePath ? SECRETS : []) {
          const hides = isHidden(state, secret);
          const key = fact(state.id, state.imagePath, secret);
          if (hides) bare.delete(key);
          if (!old || old.imagePath !== state.imagePath) continue;
          if (!isHidden(old, secret) || hides) continue;
          hidden.delete(key);
          decided.add(key);
          uncoveredInCopies.add(key);
        }
      }
    }

    async function travel(kind: 'undo' | 'redo'): Promise<void> {
      const entry = editor()[`${kind}Stack`].at(-1);
      if (entry)
        follow(
          ...((kind === 'undo' ? [entry.after, entry.before] : [entry.before, entry.after]) as [
            StepState[],
            StepState[],
          ]),
        );
      await editor()[kind]();
    }

    async function hide(ids: string[], secret: string): Promise<void> {
      await refreshCopies();
      await editor().reload();
      const steps = editor().steps.filter(({ id }) => ids.includes(id));
      await addBlurs('Hide text', editor().guideId!, ids, 'searched', ({ search }) =>
        api.steps.redactText(ids, secret, { search }),
      );
      await editor().reload();
      for (const step of steps) decideHidden(step, secret);
    }

    const actions: Record<string, () => Promise<unknown>> = {
      async capture() {
        core.given.screenshot = screenshot(++pictures);
        const [step] = await api.steps.addImages(editor().guideId!, [screenshot(++pictures)], null);
        core.scan.enqueue(step!.id, true);
        captured.add(step!.imagePath!);
      },
      hide: () => hide([shown().id], pick(SECRETS)),
      'hide everywhere': () =>
        hide(
          editor().steps.map(({ id }) => id),
          pick(SECRETS),
        ),
      async draw() {
        const step = editable();
        if (!step) return;
        const { id, annotations, crop } = step;
        const secret = pick(SECRETS);
        if (annotations.some((mark) => isBlur(mark) && sameRect(mark, placeOf(secret)))) return;
        const blur = { kind: 'blur', id: crypto.randomUUID(), reason: 'manual', ...placeOf(secret) } as const;
        const seen = annotations.map((mark) => mark.id);
        await editor().mutate('Edit', () =>
          api.steps.setImageEdits(id, { annotations: [...annotations, blur], crop }, seen),
        );
        decide(editor().steps.find((step) => step.id === id)!, secret, true);
      },
      async scan() {
        await refreshCopies();
        await editor().reload();
        const { id } = shown();
        await editorActions.scan([id]);
        decideHidden(editor().steps.find((step) => step.id === id)!, SECRETS[0]!);
      },
      async uncover() {
        // What a set has hidden since, its copies show a moment later.
        await refreshCopies();
        await editor().reload();
        const step = editable();
        if (!step) return;
        const covered = SECRETS.filter((secret) => isHidden(step, secret));
        await editorActions.clearBlurs([step.id]);
        for (const secret of covered) decide(step, secret, false);
      },
      async remove() {
        const step = editable();
        if (step) await editorActions.removeImage(step.id);
      },
      'replace by a screenshot': async () => {
        const { id = null } = editable() ?? {};
        if (!id) return;
        core.given.screenshot = screenshot(++pictures);
        await editorActions.replaceImage(id, 'screenshot');
        captured.add(editor().steps.find((step) => step.id === id)!.imagePath!);
      },
      async replace() {
        const step = editable();
        if (step) await editorActions.replaceImage(step.id, screenshot(++pictures));
      },
      async 'restore the original'() {
        const step = editor().steps.find(
          ({ originalImagePath, settings }) => originalImagePath && !settings.sharedFrom,
        );
        if (step) await editorActions.restoreOriginalImage(step.id);
      },
      async duplicate() {
        const { id } = some();
        const before = await api.steps.list(editor().guideId!);
        await editorActions.duplicate([id]);
        const copies = editor().steps.filter((step) => !before.some((old) => old.id === step.id));
        for (const copy of copies.filter(({ title }) => title === '')) inherit(id, copy.id);
      },
      async 'duplicate the guide'() {
        if (guides.length > 5) return;
        const from = pick(guides);
        const { id } = await api.guides.duplicate(from);
        guides.push(id);
        const [originals, copies] = [await api.steps.list(from), await api.steps.list(id)];
        for (const [place, step] of originals.entries()) inherit(step.id, copies[place]!.id);
      },
      trash: () => editorActions.trash([some().id]),
      async 'take out of the trash'() {
        const gone = editor().trash;
        if (gone.length > 0) await editorActions.restore([pick(gone).id]);
      },
      async purge() {
        const gone = editor().trash;
        if (gone.length > 0) await api.steps.purge([pick(gone).id]);
      },
      'save a version': () => api.versions.create(editor().guideId!, ''),
      async 'restore a version'() {
        const versions = await api.versions.list(editor().guideId!);
        if (versions.length === 0) return;
        const { id } = pick(versions);
        const row = core.db.prepare('SELECT data FROM guide_versions WHERE id = ?').pluck().get(id) as string;
        follow([], JSON.parse(row).steps);
        await api.versions.restore(id);
      },
      async 'make reusable'() {
        const { id, settings } = shown();
        const { settings: guide } = (await api.guides.get(editor().guideId!))!;
        if (settings.sharedFrom || guide.reusable || guides.length > 7) return;
        const set = await editor().mutate('Make steps reusable', (guideId) =>
          api.shared.create(guideId, [id], 'Set'),
        );
        guides.push(set!.id);
        const [original] = await api.steps.list(set!.id);
        inherit(id, original!.id);
        for (const { copy } of await linksOf())
          if (copy.settings.sharedFrom!.guideId === set!.id) inherit(id, copy.id);
      },
      async 'insert reusable steps'() {
        const [set] = await api.shared.list();
        if (set && !(await api.guides.get(editor().guideId!))!.settings.reusable)
          await editorActions.insertShared(set.id, 'end');
      },
      async turn() {
        const step = editable();
        if (!step) return;
        const { id, imagePath } = step;
        await editor().mutate('Turn', async () => {
          // There and back, so that every text is where recognition finds it.
          for (const turn of ['rotate-left', 'rotate-right'] as const) {
            const [now] = (await api.steps.list(editor().guideId!)).filter((step) => step.id === id);
            const { width, height } = SCREEN;
            const [before, after] =
              turn === 'rotate-left'
                ? [SCREEN, { width: height, height: width }]
                : [{ width: height, height: width }, SCREEN];
            await api.steps.turnImage(id, screenshot(++pictures, after), turnStep(turn, now!, before), turn);
          }
        });
        const turned = editor().steps.find((step) => step.id === id)!.imagePath!;
        for (const facts of [hidden, bare, decided])
          for (const secret of SECRETS)
            if (facts.has(fact(id, imagePath, secret))) facts.add(fact(id, turned, secret));
        if (captured.has(imagePath!)) captured.add(turned);
      },
      async 'retake the screenshot'() {
        const step = editable();
        if (!step) return;
        const { id, imagePath } = step;
        const retaken = new RefreshRun(editor().guideId!, {
          ...{ steps: new StepRepo(core.db), files: core.files, versions },
          rescan: (...args) => core.scan.retaken(...args),
          native: () => ({ recognizeText: async () => ({ ...SCREEN, lines }) }) as unknown as NativeModule,
          redact: () => defaultSettings.capture.redact,
        });
        const take = (path: string) => writeFile(path, screenshot(++pictures));
        const scene = { monitor: { x: 0, y: 0, ...SCREEN }, click: null, element: null, window: null, take };
        await retaken.shoot({ id, number: '1', title: '' } as GuideMeStep, scene);
        expect(await retaken.apply([id])).toBe(1);
        await editor().reload();
        const now = editor().steps.find((step) => step.id === id)!.imagePath!;
        captured.add(now);
        for (const secret of SECRETS)
          if (hidden.has(fact(id, imagePath, secret))) hidden.add(fact(id, now, secret));
      },
      async 'keep a guide file'() {
        file = { guideId: editor().guideId!, pkg: packageFromDb(core.db, editor().guideId!) };
      },
      async 'take the guide file in'() {
        if (!file) return;
        const pkg = sanitizePackage(JSON.parse(JSON.stringify(file.pkg)));
        const known = new Set((await all()).map(({ id }) => id));
        await importer.bringIn(
          { key: '', source: 'dovra', file: '', pkg, image: async () => null },
          'revision',
          { into: file.guideId },
        );
        // What the file hides on a picture is hidden again, whatever ids its steps get here.
        const here = await api.steps.snapshot(file.guideId);
        const earlier = [...pkg.steps.flatMap(({ hidden = [] }) => hidden), ...(pkg.hidden ?? [])];
        const shown = [
          ...pkg.steps,
          ...earlier.map(({ picture, blurs }) => ({ imagePath: picture, annotations: blurs })),
        ];
        follow(
          [],
          here.flatMap((state) =>
            shown.map(({ imagePath, annotations }) => ({ ...state, imagePath, annotations })),
          ),
        );
        // Steps that were not known again come as they were.
        for (const { id, imagePath } of await all())
          if (!known.has(id)) for (const secret of SECRETS) decided.add(fact(id, imagePath, secret));
      },
      async 'uncover on another computer'() {
        const step = editable();
        if (!step) return;
        const { id, imagePath, annotations } = step;
        const pkg = sanitizePackage(JSON.parse(JSON.stringify(packageFromDb(core.db, editor().guideId!))));
        const there = pkg.steps.find((each) => each.id === id)!;
        const { hidden: earlier = [] } = there;
        const on = earlier.find(({ picture }) => picture === imagePath);
        const uncovered = annotations.filter(isBlur);
        there.annotations = [];
        there.hidden = earlier.filter((other) => other !== on);
        const removed = uncovered.map((blur) => {
          const { changes = 0 } = on?.blurs.find(({ id }) => id === blur.id) ?? {};
          return { ...blur, changes: changes + 1 };
        });
        there.hidden.push({ turned: null, ...on, picture: imagePath!, blurs: [], uncovered: removed });
        const covered = SECRETS.filter((secret) => isHidden({ imagePath, annotations }, secret));
        await importer.bringIn(
          { key: '', source: 'dovra', file: '', pkg, image: async () => null },
          'revision',
          { into: editor().guideId! },
        );
        for (const secret of covered) decide({ id, imagePath, annotations }, secret, false);
      },
      undo: () => travel('undo'),
      redo: () => travel('redo'),
      'open another guide': () => editor().open(pick(guides)),
      wait: settle,
    };

    for (let round = 0; round < 40; round++) {
      if (!editor().steps.some(({ imagePath }) => imagePath)) await actions.capture!();
      await editor().reload();
      core.screen.turns = pick([1, 3, 30]);
      const name = pick(Object.keys(actions));
      log.push(name);
      await actions[name]!();
      await editor().reload();
      await check();
      if (pick([true, false])) await refreshCopies();
      if (pick([true, false, false])) await new Promise(setImmediate);
    }
    await settle();
    useDialogStore.setState({ toasts: [] });
  },
);
