import { inPlace } from '@shared/applyOrder';
import type { ApprovalChange } from '@shared/approval/requests';
import { BLOCK_STYLES } from '@shared/export/callouts';
import { htmlToText, richFromTyped } from '@shared/export/richtext';
import type { SopInfo } from '@shared/export/sop';
import { objectOrNull, textOr } from '@shared/json';
import type { StepSettings, StepState } from '@shared/records';
import { childrenOf, flattenSteps } from '@shared/steptree';
import type { GuideVersionData } from '../db/versions';

type Compared = Omit<StepState, 'status' | 'originalImagePath' | 'deletedAt'>;

/** The numbers and titles of one side's steps, by their ids. */
interface Names {
  numbers: ReadonlyMap<string, string>;
  titles: ReadonlyMap<string, string>;
}

/** What a person sees in the picture, and not in its data. */
const PICTURE_MEMBERS = ['imagePath', 'crop', 'click', 'annotations'] as const;

/** Where a guide differs from its approved copy. The contexts are digests of the global placeholders. */
export function compareApprovalContent(
  before: GuideVersionData,
  after: Pick<GuideVersionData, 'guide'> & { steps: readonly Compared[] },
  beforeContext: string | undefined,
  afterContext: string,
): ApprovalChange[] {
  const [old, now] = [before.guide.settings, after.guide.settings];
  const changes = [
    ...compare('Guide title', before.guide.title, after.guide.title),
    ...compareRich('Introduction', before.guide.description, after.guide.description),
    ...(Object.keys({ ...old.sop, ...now.sop }) as (keyof SopInfo)[]).flatMap((name) =>
      compare(`SOP: ${name}`, old.sop[name], now.sop[name]),
    ),
    ...compare('Guide placeholders', old.placeholders, now.placeholders),
  ];
  if (beforeContext && beforeContext !== afterContext) {
    changes.push({
      label: 'Global placeholders',
      before: 'Values recorded at approval',
      after: 'Placeholder values changed since approval',
    });
  }
  const approved = new Map(before.steps.map((step) => [step.id, step]));
  const kept = new Set(after.steps.map((step) => step.id));
  for (const { id, title = '' } of before.steps) {
    if (!kept.has(id)) changes.push({ label: 'Step removed', before: title, after: '' });
  }
  const names = [before, after].map(({ steps }) => namesIn(steps));
  const unmoved = inPlace(childrenOf(before.steps), childrenOf(after.steps), () => true);
  const stepChanges = after.steps.flatMap((step) =>
    compareStep(approved.get(step.id), step, names, !unmoved.has(step.id)),
  );
  return [...changes, ...stepChanges];
}

/** Equal titles, which captured steps often have, come with the number. */
function namesIn(steps: readonly Compared[]): Names {
  const numbers = new Map(flattenSteps(steps).map(({ id, number }) => [id, number]));
  const isAlone = (title: string) => steps.filter((step) => step.title === title).length === 1;
  const titles = new Map(
    steps.map(({ id, title = '' }) => {
      const number = numbers.get(id);
      const isClear = !number || (title && isAlone(title));
      return [id, isClear ? title || 'Untitled step' : `${title} (step ${number})`.trim()];
    }),
  );
  return { numbers, titles };
}

function compareStep(
  old: Compared | undefined,
  now: Compared,
  names: readonly Names[],
  isMoved: boolean,
): ApprovalChange[] {
  if (!old) {
    return [{ label: 'Step added', before: '', after: `${now.title}\n${htmlToText(now.description ?? '')}` }];
  }
  const label = now.title || old.title || 'Untitled step';
  const [from = '', to = ''] = names.map(({ numbers }) => numbers.get(now.id));
  return [
    ...compare(`${label}: title`, old.title, now.title),
    ...compareRich(`${label}: instructions`, old.description, now.description),
    ...(isMoved ? [inWords(`${label}: position`, from, to)] : []),
    ...compare(`${label}: skipped`, old.skipped, now.skipped),
    ...PICTURE_MEMBERS.filter((name) => json(old[name]) !== json(now[name])).map((name) =>
      inWords(`${label}: ${name === 'imagePath' ? 'screenshot' : name}`),
    ),
    ...compareSettings(`${label}: settings`, old.settings, now.settings, names),
  ];
}

/** A change whose two sides have no words, or the same, only says that it was made. */
function inWords(label: string, before = '', after = ''): ApprovalChange {
  if (before !== after) return { label, before, after };
  return { label, before: 'As it was approved', after: 'Changed since the approval' };
}

function compareSettings(
  label: string,
  old: StepSettings,
  now: StepSettings,
  names: readonly Names[],
): ApprovalChange[] {
  // No reader sees whether a step is linked.
  const changes = compare(label, { ...old, sharedFrom: null }, { ...now, sharedFrom: null });
  const [before, after] = [old, now].map((settings, side) => wordsOf(settings, names[side]!));
  return changes.map(() => inWords(label, before, after));
}

/** The callouts, choices and alt text of a step. */
function wordsOf({ textBlocks, branches, altText }: StepSettings, { titles }: Names): string {
  const callouts = textBlocks.map(({ type, title, description }) => {
    const head = [BLOCK_STYLES[type].label, title].filter(Boolean).join(': ');
    return `${head}\n${htmlToText(richFromTyped(description))}`.trim();
  });
  const choices = branches.map(
    ({ label, target }) => `${label} → ${target === 'end' ? target : (titles.get(target) ?? 'deleted step')}`,
  );
  return [...callouts, ...choices, altText].filter(Boolean).join('\n\n');
}

function compare(label: string, old: unknown, now: unknown): ApprovalChange[] {
  const [before, after] = [json(old), json(now)];
  return before === after ? [] : [{ label, before: textOr(old, before), after: textOr(now, after) }];
}

function compareRich(label: string, old = '', now = ''): ApprovalChange[] {
  const [before, after] = [htmlToText(old), htmlToText(now)];
  return before === after ? compare(`${label} formatting`, old, now) : [{ label, before, after }];
}

/** With sorted members, so that their order never counts as a change. */
function json(value: unknown): string {
  const normalized = (_name: string, member: unknown) => {
    const object = objectOrNull(member);
    if (!object) return member ?? null;
    return Object.fromEntries(Object.entries(object).sort(([a], [b]) => a.localeCompare(b)));
  };
  return JSON.stringify(value, normalized, 2);
}
