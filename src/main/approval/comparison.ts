import { inPlace } from '@shared/applyOrder';
import type { ApprovalChange } from '@shared/approval/requests';
import { htmlToText, richFromTyped } from '@shared/export/richtext';
import type { SopInfo } from '@shared/export/sop';
import { objectOrNull, objectsIn, textOr } from '@shared/json';
import type { StepSettings, StepState } from '@shared/records';
import { childrenOf, flatten } from '@shared/steptree';
import type { GuideVersionData } from '../db/versions';

/** What a person sees in the picture, and not in its data. */
const PICTURE_MEMBERS = ['imagePath', 'crop', 'click', 'annotations'] as const;

/** Where a guide differs from its approved copy. The contexts are digests of the global placeholders. */
export function compareApprovalContent(
  before: GuideVersionData,
  after: GuideVersionData,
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
  const moved = comparePlaces(before.steps, after.steps);
  return [
    ...changes,
    ...after.steps.flatMap((step) => compareStep(approved.get(step.id), step, moved.get(step.id))),
  ];
}

/** The places of the steps that were moved, and not of those that only have others before them now. */
function comparePlaces(before: readonly StepState[], after: readonly StepState[]) {
  const placesIn = (steps: readonly StepState[]) =>
    new Map(flatten(steps).map(({ id, number }) => [id, `Place ${number}`]));
  const [old, now] = [placesIn(before), placesIn(after)];
  const kept = inPlace(childrenOf(before), childrenOf(after), () => true);
  const moved = [...now.keys()].filter((id) => old.has(id) && !kept.has(id));
  return new Map(moved.map((id) => [id, [old.get(id)!, now.get(id)!] as const]));
}

function compareStep(
  old: StepState | undefined,
  now: StepState,
  places: readonly [string, string] = ['', ''],
): ApprovalChange[] {
  if (!old) {
    return [{ label: 'Step added', before: '', after: `${now.title}\n${htmlToText(now.description ?? '')}` }];
  }
  const label = now.title || old.title || 'Untitled step';
  return [
    ...compare(`${label}: title`, old.title, now.title),
    ...compareRich(`${label}: instructions`, old.description, now.description),
    ...compare(`${label}: position`, ...places),
    ...compare(`${label}: skipped`, old.skipped, now.skipped),
    ...PICTURE_MEMBERS.flatMap((name) =>
      compare(`${label}: ${name === 'imagePath' ? 'screenshot' : name}`, old[name], now[name]).map(inWords),
    ),
    ...compareSettings(`${label}: settings`, old.settings, now.settings),
  ];
}

const inWords = ({ label }: ApprovalChange): ApprovalChange => ({
  label,
  before: 'As it was approved',
  after: 'Changed since the approval',
});

function compareSettings(label: string, old: StepSettings, now: StepSettings): ApprovalChange[] {
  const [before, after] = [wordsOf(old), wordsOf(now)];
  if (before !== after) return [{ label, before, after }];
  // No reader sees whether a step is linked.
  return compare(label, { ...old, sharedFrom: null }, { ...now, sharedFrom: null }).map(inWords);
}

/** The callouts, choices and alt text of a step. */
function wordsOf({ textBlocks, branches, altText }: StepSettings): string {
  const callouts = textBlocks.map(({ title, description }) =>
    `${title}\n${htmlToText(richFromTyped(description))}`.trim(),
  );
  return [...callouts, ...branches.map(({ label }) => label), altText].filter(Boolean).join('\n\n');
}

function compare(label: string, old: unknown, now: unknown): ApprovalChange[] {
  const [before, after] = [json(old), json(now)];
  return before === after ? [] : [{ label, before: shown(old, before), after: shown(now, after) }];
}

/** A table has a line for each row. */
function shown(value: unknown, json: string): string {
  if (!Array.isArray(value)) return textOr(value, json);
  return objectsIn(value)
    .map((row) => Object.values(row).filter(Boolean).join(' · '))
    .join('\n');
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
