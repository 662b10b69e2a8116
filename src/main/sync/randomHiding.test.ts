import { randomUUID } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { type Annotation, type BlurMark, isBlur } from '@shared/annotations';
import { type Turn, turnedSize, turnRect, turnStep } from '@shared/annotations/imageTransform';
import type { ImageRect, Size } from '@shared/geometry';
import { refitStep } from '@shared/guideme/refitStep';
import type { Step } from '@shared/records';
import { covers, growRect, unionRects } from '@shared/rects';
import { expect, test } from 'vitest';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { TestComputer } from '../../../test/support/cloudService/testComputer';
import { withScans } from '../../../test/support/cloudService/testScans';
import { picker, seeds } from '../../../test/support/cloudService/unsteady';
import type { Recognition } from '../scan';
import { picture } from '../service/testService';

interface Picture {
  file: string;
  size: Size;
  /** Where it shows each secret. */
  secrets: ImageRect[];
}

const SECRETS = [0, 1, 2];

const SECRET_TEXTS = ['Marion', 'Petrov', 'Quince'];

const FRESH = {
  size: { width: 100, height: 60 },
  secrets: SECRETS.map((secret) => ({ x: 10 + 5 * secret, y: 10 + 15 * secret, width: 30, height: 5 })),
};

const TURNS: Turn[] = ['rotate-right', 'rotate-left', 'flip-horizontal', 'flip-vertical'];

/**
 * What is known of a secret on a picture of a step. It is `uncovered` until the computers are in step again, and then
 * `open`: it may show or not.
 */
type Fact = 'bare' | 'hidden' | 'uncovered' | 'open';

/** By step, then by the picture and the secret. */
type Facts = Map<string, Map<string, Fact>>;

interface Side {
  name: string;
  computer: TestComputer;
  facts: Facts;
  /** A guide that only this computer has. */
  local: string;
}

interface Shown extends Pick<Step, 'id' | 'title' | 'imagePath' | 'annotations'> {
  originalImagePath?: string | null;
  where: 'live' | 'in the trash' | 'in a version';
}

/** All that a computer shows of its synced guides. */
function shownOn({ local, computer: { guides, steps, library } }: Side): Shown[] {
  const { versions } = library;
  return guides.list().flatMap((guide): Shown[] =>
    guide.id === local
      ? []
      : [
          ...steps.list(guide.id).map((step) => ({ ...step, where: 'live' as const })),
          ...steps.listTrash(guide.id).map((step) => ({ ...step, where: 'in the trash' as const })),
          ...versions
            .list(guide.id)
            .flatMap(({ id }) => versions.get(id)!.steps)
            .flatMap(({ picture, ...step }) =>
              picture ? { ...step, ...picture, where: 'in a version' as const } : [],
            ),
        ],
  );
}

/** Titles begin with a name. */
const nameOf = ({ title }: Pick<Shown, 'title'>) => title.split(' ')[0]!;

test.each(seeds(5))(
  'what was hidden on one of two computers stays hidden on both until somebody uncovers it (seed %i)',
  { timeout: 60_000 },
  async (seed) => {
    const pick = picker(seed);
    const service = await testCloudService();
    const [a, b] = ['a', 'b'].map((name): Side => {
      const computer = new TestComputer(service);
      const local = computer.guides.create({ title: 'Local' }).id;
      return { name, computer, facts: new Map(), local };
    }) as [Side, Side];
    const guide = a.computer.guides.create({ title: 'Guide' }).id;
    const pictures = new Map<string, Picture>();
    function read(file: string): Recognition {
      const { size, secrets } = pictures.get(file)!;
      const lines = secrets.map((box, secret) => {
        const text = SECRET_TEXTS[secret]!;
        return { text, words: [{ text, ...box }] };
      });
      return { ...size, lines };
    }
    for (const { computer } of [a, b]) withScans(computer, read);
    const log: string[] = [];
    let count = 0;

    function addPicture({ computer }: Side, from?: Omit<Picture, 'file'>): string {
      const file = `${randomUUID()}.png`;
      const path = join(computer.library.files.ensureDir(guide), file);
      writeFileSync(path, Buffer.concat([picture(), Buffer.from(file)]));
      pictures.set(file, { ...(from ?? FRESH), file });
      return file;
    }

    const placeOf = (imagePath: string | null, secret: number) => `${imagePath} ${secret}`;
    const blursOf = ({ imagePath, annotations }: Pick<Shown, 'imagePath' | 'annotations'>, secret: number) =>
      annotations.filter(
        (mark): mark is BlurMark =>
          isBlur(mark) && covers<ImageRect>(mark, pictures.get(imagePath!)!.secrets[secret]!),
      );
    /** Pixelated letters can be read. */
    const hidingOf = (step: Pick<Shown, 'imagePath' | 'annotations'>, secret: number) =>
      blursOf(step, secret).filter(({ mode }) => mode !== 'pixelate');

    /** Also learns what the live steps show. */
    function check({ name, facts }: Side, shown: Shown[], when: string): void {
      const faults: string[] = [];
      for (const { id, originalImagePath } of shown) {
        const known = facts.get(id) ?? new Map<string, Fact>();
        facts.set(id, known);
        for (const secret of originalImagePath ? SECRETS : []) {
          const place = placeOf(originalImagePath!, secret);
          if (!known.has(place)) known.set(place, 'bare');
        }
      }
      for (const step of shown.filter(({ imagePath }) => imagePath)) {
        const said = `${step.where} on ${name} ${when}: step ${step.title}`;
        for (const secret of SECRETS) {
          const place = placeOf(step.imagePath, secret);
          const fact = facts.get(step.id)!.get(place) ?? 'bare';
          const isHidden = hidingOf(step, secret).length > 0;
          if (fact === 'hidden' && !isHidden) faults.push(`secret ${secret} is bare ${said}`);
          if (step.where !== 'live') continue;
          if (fact === 'uncovered' && isHidden) faults.push(`secret ${secret} is covered again ${said}`);
          if (fact === 'bare') facts.get(step.id)!.set(place, isHidden ? 'hidden' : 'bare');
        }
      }
      expect(faults, `seed ${seed}: ${log.slice(-12).join(' | ')}`).toEqual([]);
    }

    function work(side: Side): void {
      const { facts } = side;
      const { steps, library } = side.computer;
      const live = steps.list(guide);
      const some = pick(live);
      const shown = pick(live.filter(({ imagePath }) => imagePath));
      const gone = pick(steps.listTrash(guide));
      const version = pick(library.versions.list(guide));
      const secret = pick(SECRETS);
      count += 1;

      function hide({ id, imagePath, annotations, crop }: Step): void {
        const box = growRect(pictures.get(imagePath!)!.secrets[secret]!, pick([0, 2]));
        const blur = { kind: 'blur', id: randomUUID(), reason: 'manual', ...box } as const;
        const [weak] = blursOf({ imagePath, annotations }, secret);
        if (hidingOf({ imagePath, annotations }, secret).length === 0) {
          steps.setImageEdits(id, {
            annotations:
              weak && pick([true, false])
                ? annotations.map((mark) => (mark === weak ? { ...weak, mode: 'blur' } : mark))
                : [...annotations, blur],
            crop,
          });
        }
        facts.get(id)!.set(placeOf(imagePath, secret), 'hidden');
      }

      function duplicate({ id }: Step): Step {
        const [copy] = steps.duplicate([id]) as [string];
        const known = [...facts.get(id)!];
        facts.set(copy, new Map(known.map(([place, fact]) => [place, fact === 'uncovered' ? 'open' : fact])));
        return steps.update(copy, { title: `${count}` });
      }

      /** A turned or retaken picture starts with what is hidden on the one before it. */
      function takeOver({ id, imagePath }: Step, file: string): void {
        const known = facts.get(id)!;
        for (const secret of SECRETS)
          known.set(placeOf(file, secret), known.get(placeOf(imagePath, secret)) ?? 'bare');
      }

      const actions: Record<string, () => unknown> = {
        hide: () => shown && hide(shown),
        pixelate() {
          if (!shown || blursOf(shown, secret).length > 0) return;
          const { id, imagePath, annotations, crop } = shown;
          const area = pictures.get(imagePath!)!.secrets[secret]!;
          const blur = {
            kind: 'blur',
            id: randomUUID(),
            reason: 'manual',
            mode: 'pixelate',
            ...area,
          } as const;
          steps.setImageEdits(id, { annotations: [...annotations, blur], crop });
        },
        'hide in a copy': () => shown && hide(duplicate(shown)),
        'hide and delete'() {
          if (!shown) return;
          hide(shown);
          steps.trash([shown.id]);
        },
        uncover() {
          const covered = shown ? SECRETS.filter((secret) => hidingOf(shown, secret).length > 0) : [];
          if (!shown || covered.length === 0) return;
          const secret = pick(covered);
          const blurs = hidingOf(shown, secret);
          const isWeakened = pick([true, false]) && blursOf(shown, secret).length === 1;
          const annotations = shown.annotations.flatMap((mark): Annotation[] =>
            !blurs.some((blur) => blur === mark)
              ? [mark]
              : isWeakened
                ? [{ ...mark, mode: 'pixelate' } as BlurMark]
                : [],
          );
          steps.setImageEdits(shown.id, { annotations, crop: shown.crop });
          for (const each of covered)
            if (hidingOf({ ...shown, annotations }, each).length === 0)
              facts.get(shown.id)!.set(placeOf(shown.imagePath, each), 'uncovered');
        },
        'enlarge a blur'() {
          const [blur] = shown ? hidingOf(shown, secret) : [];
          if (!shown || !blur) return;
          const box = unionRects([blur, pictures.get(shown.imagePath!)!.secrets[pick(SECRETS)]!])!;
          const annotations = shown.annotations.map((mark) => (mark === blur ? { ...blur, ...box } : mark));
          const added = SECRETS.filter((each) => hidingOf(shown, each).length === 0);
          steps.setImageEdits(shown.id, { annotations, crop: shown.crop });
          for (const each of added.filter((each) => hidingOf({ ...shown, annotations }, each).length > 0)) {
            facts.get(shown.id)!.set(placeOf(shown.imagePath, each), 'hidden');
          }
        },
        turn() {
          if (!shown) return;
          const turn = pick(TURNS);
          const { size, secrets } = pictures.get(shown.imagePath!)!;
          const file = addPicture(side, {
            size: turnedSize(turn, size),
            secrets: secrets.map((box) => turnRect(turn, box, size)),
          });
          steps.refreshImage(shown.id, file, turnStep(turn, shown, size), {
            picture: shown.imagePath!,
            turn,
            size,
          });
          takeOver(shown, file);
        },
        retake() {
          if (!shown) return;
          const rows = pick([
            [0, 1, 2],
            [1, 2, 0],
            [2, 1, 0],
          ]);
          const secrets = SECRETS.map((secret) => FRESH.secrets[rows[secret]!]!);
          const file = addPicture(side, { ...FRESH, secrets });
          const shot = { ...FRESH.size, click: null, element: null };
          const readings = { before: read(shown.imagePath!), now: read(file) };
          steps.refreshImage(shown.id, file, refitStep(shown, shot, readings));
          takeOver(shown, file);
        },
        'new step': () => steps.create(guide, { title: `${count}`, imagePath: addPicture(side) }),
        'replace the picture': () => some && steps.setImage(some.id, addPicture(side)),
        'remove the picture': () => shown && steps.removeImage(shown.id),
        'restore the original'() {
          const changed = live.find(({ originalImagePath }) => originalImagePath);
          if (changed) steps.restoreOriginalImage(changed.id);
        },
        duplicate: () => some && duplicate(some),
        move: () => some && steps.move([some.id], { kind: 'end' }),
        rename: () => some && steps.update(some.id, { title: `${nameOf(some)} ${count}` }),
        'copy a step out of another guide': () =>
          steps.importSteps([steps.list(side.local)[0]!.id], guide, null),
        trash: () => some && steps.trash([some.id]),
        'take out of the trash'() {
          if (!gone) return;
          steps.restore([gone.id]);
        },
        purge: () => gone && steps.purge([gone.id]),
        'save a version': () => library.versions.create(guide),
        'restore a version'() {
          if (!version) return;
          library.versions.restore(version.id);
          // It may bring back blurs that were removed since.
          forgetUncovered(side);
        },
      };
      const name = pick([...Object.keys(actions), 'hide', 'uncover']);
      log.push(`${side.name} ${name}`);
      actions[name]!();
      check(side, shownOn(side), 'at once');
    }

    function forgetUncovered({ facts }: Side): void {
      for (const known of facts.values())
        for (const [place, fact] of known) if (fact === 'uncovered') known.set(place, 'open');
    }

    /**
     * What holds for a step on one computer once both are in step, after one of them changed the guide (the author) or
     * both did.
     */
    function inStep(
      step: Shown,
      idThere: string,
      mine: Facts,
      theirs: Facts,
      author: Facts | null,
    ): Map<string, Fact> {
      const own = mine.get(step.id);
      const isHiddenBy = (facts: Facts, place: string) =>
        [...facts.values()].some((known) => known.get(place) === 'hidden');

      function merge(place: string): Fact {
        const here = own?.get(place);
        // It was uncovered once.
        if (step.where !== 'live' && here === 'open') return here;
        const there = theirs.get(idThere)?.get(place);
        const decided = author && (author === mine ? here : there);
        if (decided && decided !== 'bare') return decided;
        const either = [here, there];
        if (either.includes('uncovered') || either.includes('open')) return 'open';
        if (either.includes('hidden')) return 'hidden';
        // What only one of them knows may show what the other one hides on another step.
        return !author && isHiddenBy(here ? theirs : mine, place) ? 'open' : 'bare';
      }
      const shown = step.imagePath ? SECRETS.map((secret) => placeOf(step.imagePath, secret)) : [];
      const places = new Set([...(own?.keys() ?? []), ...shown]);
      return new Map([...places].map((place) => [place, merge(place)]));
    }

    async function syncAll(): Promise<void> {
      const [first, second] = pick([
        [a, b],
        [b, a],
      ]) as [Side, Side];
      for (const { computer } of [a, b]) await computer.scanned();
      await first.computer.sync.run();
      const { pushed, conflicts } = await second.computer.sync.run();
      const choice = conflicts > 0 ? pick(['mine', 'cloud', 'both'] as const) : null;
      const when = choice ? `after '${choice}' on ${second.name}` : 'after a pull';
      log.push(when);
      if (choice) await second.computer.sync.resolve(guide, choice);
      for (let passes = 0, isQuiet = false; !isQuiet; passes += 1) {
        expect(passes, `never quiet ${when}`).toBeLessThan(5);
        const results = [];
        for (const { computer } of [first, second]) {
          await computer.scanned();
          results.push(await computer.sync.run());
        }
        isQuiet = results.every((result) => result.pushed + result.pulled + result.conflicts === 0);
      }
      const author = choice ? null : pushed > 0 ? second.facts : first.facts;
      const known = [a.facts, b.facts] as const;
      for (const [side, mine, theirs] of [
        [a, ...known],
        [b, ...known.toReversed()],
      ] as [Side, Facts, Facts][]) {
        // The live steps last, as versions have them too.
        const shown = shownOn(side).toReversed();
        const [here, there] = [side, side === a ? b : a].map(({ computer }) => computer.steps.list(guide));
        const idsThere = new Map(here!.map(({ id }, place) => [id, there![place]?.id]));
        side.facts = new Map([
          ...mine,
          ...shown.map((step) => {
            const idThere = (step.where === 'live' && idsThere.get(step.id)) || step.id;
            return [step.id, inStep(step, idThere, mine, theirs, author)] as const;
          }),
        ]);
        check(side, shown, when);
        forgetUncovered(side);
        const { guides, steps } = side.computer;
        for (const { id } of guides.list().filter(({ id }) => id !== guide && id !== side.local)) {
          for (const step of steps.list(id)) side.facts.delete(step.id);
          guides.delete([id]);
        }
      }
      const [onA, onB] = [a, b].map(({ computer }) =>
        computer.steps
          .list(guide)
          .map((step) => [
            step.title,
            ...SECRETS.filter((secret) => step.imagePath && hidingOf(step, secret).length > 0),
          ]),
      );
      expect(onA, `seed ${seed}: not in step ${log.slice(-12).join(' | ')}`).toEqual(onB);
    }

    for (const { name, computer, local } of [a, b]) {
      computer.steps.create(local, { title: name });
      computer.steps.create(local, { title: 'Record', imagePath: `${randomUUID()}.png` });
    }
    a.computer.steps.importSteps([a.computer.steps.list(a.local)[0]!.id], guide, null);
    for (const title of ['One', 'Two']) a.computer.steps.create(guide, { title, imagePath: addPicture(a) });
    await a.computer.sync.keep([guide]);
    await b.computer.downloadAll();
    for (const side of [a, b]) check(side, shownOn(side), 'at first');
    for (let round = 0; round < 12; round += 1) {
      for (const side of [a, b]) {
        const count = pick([0, 1, 2, 3]);
        for (let left = count; left > 0; left -= 1) {
          // Steps and guides are told apart by their times.
          await setTimeout(2);
          work(side);
        }
      }
      await syncAll();
    }
  },
);
