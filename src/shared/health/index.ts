import type { TitleTemplates } from '../capture/preferences';
import type { Guide, Step } from '../records';
import { exportableSteps, flattenSteps } from '../steptree';
import { type CheckedGuide, type HealthFix, type HealthSeverity, RULES, type Rule } from './rules';

export interface HealthIssue {
  id: string;
  severity: HealthSeverity;
  title: string;
  detail: string;
  /** In outline order; empty for an issue of the whole guide. */
  stepIds: string[];
  fix: HealthFix;
}

export interface HealthReport {
  /** From 0 to 100. */
  score: number;
  /** The gravest first. */
  issues: HealthIssue[];
}

const PENALTY: Record<HealthSeverity, number> = { error: 20, warning: 7, tip: 2 };
const MOST_COUNTED = 3;

/** What to fix before the guide is shared. Skipped steps are not shared, so they are not checked. */
export function checkGuide(guide: Guide, steps: readonly Step[], titles: TitleTemplates): HealthReport {
  const byId = new Map(exportableSteps(steps).map((step) => [step.id, step]));
  const ordered = flattenSteps([...byId.values()]).map(({ id }) => byId.get(id)!);
  const checked = { guide, ordered, real: ordered.filter((step) => !step.settings.contentBlock), titles };
  const issues = RULES.flatMap((rule) => issueOf(rule, checked) ?? []).sort(
    (a, b) => PENALTY[b.severity] - PENALTY[a.severity],
  );
  const cost = ({ severity, stepIds }: HealthIssue) =>
    PENALTY[severity] * Math.min(stepIds.length || 1, MOST_COUNTED);
  return { score: Math.max(0, 100 - issues.reduce((sum, issue) => sum + cost(issue), 0)), issues };
}

function issueOf(rule: Rule, checked: CheckedGuide): HealthIssue | null {
  const { id, severity, detail, fix } = rule;
  if ('holds' in rule) {
    return rule.holds(checked) ? { id, severity, title: rule.title, detail, stepIds: [], fix } : null;
  }
  const stepIds = rule.steps(checked).map((step) => step.id);
  if (stepIds.length === 0) return null;
  const [one, several, ending = ''] = rule.title;
  const title = (stepIds.length === 1 ? one : `${stepIds.length} ${several}`) + ending;
  return { id, severity, title, detail, stepIds, fix };
}
