import { cutText } from '@shared/json';
import type { Guide } from '@shared/records';
import type {
  ReplaceMatch,
  ReplaceOutcome,
  ReplaceQuery,
  ReplaceResults,
  ReplaceScope,
} from '@shared/replace';
import {
  isRich,
  mapGuideSpots,
  mapStepSpots,
  matchKey,
  type ReplaceSpot,
  type SpotVisitor,
  type StepTexts,
  spotLabel,
} from '@shared/replace/spots';
import { collapseSpaces, matcher, plainOf, preview, replaceHtml, replaceText } from '@shared/replace/text';
import { flattenSteps } from '@shared/steptree';
import { type Clock, type Db, nowIso, transaction } from './database';
import type { GuideRepo } from './guides';
import { type Row, toGuide } from './rows';
import { stepTextReader, UNCHANGED_SETTINGS } from './stepContent';
import type { StepRepo } from './steps';
import type { VersionRepo } from './versions';

interface GuideEdits {
  count: number;
  /** Null when title and introduction stay. */
  guide: Pick<Guide, 'title' | 'description'> | null;
  steps: Map<string, StepTexts>;
}

/** Find and replace across guides. Linked copies of reusable steps are only counted: they follow their set. */
export class TextReplacer {
  constructor(
    private readonly db: Db,
    private readonly guides: GuideRepo,
    private readonly steps: StepRepo,
    private readonly versions: VersionRepo,
    private readonly now: Clock = nowIso,
  ) {}

  find(query: ReplaceQuery, scope: ReplaceScope, replacement = ''): ReplaceResults {
    const results: ReplaceResults = { guides: [], total: 0, inCopies: 0 };
    const re = matcher(query);
    if (!re) return results;
    const stepsOf = stepTextReader(this.db);
    for (const guide of this.scoped(scope)) {
      const { id: guideId, title, settings } = guide;
      const matches: ReplaceMatch[] = [];
      const collect = (stepId: string | null, number: string | null) => (spot: ReplaceSpot) => {
        const { field, part, value } = spot;
        const { count } = replaceIn(spot, re, replacement);
        if (count > 0) {
          const shown = preview(isRich(field) ? plainOf(value) : collapseSpaces(value), re, replacement);
          const key = matchKey(guideId, stepId, field, part);
          matches.push({ key, guideId, stepId, field, label: spotLabel(field, number), count, ...shown });
          results.total += count;
        }
        return value;
      };

      mapGuideSpots(guide, collect(null, null));
      const steps = stepsOf(guideId);
      const candidates = new Map(steps.filter((step) => mayMatch(step, re)).map((step) => [step.id, step]));
      for (const { id, number } of candidates.size > 0 ? flattenSteps(steps) : []) {
        const step = candidates.get(id);
        if (step?.settings.sharedFrom) results.inCopies += copyMatches(step, re);
        else if (step) mapStepSpots(step, collect(id, number));
      }
      if (matches.length > 0) results.guides.push({ guideId, title, reusable: settings.reusable, matches });
    }
    return results;
  }

  /** Replaces in the texts that `keys` name, as they are now. Each guide gets a version first. */
  replace(query: ReplaceQuery, replacement: string, scope: ReplaceScope, keys: string[]): ReplaceOutcome {
    const outcome: ReplaceOutcome = { guides: 0, replacements: 0, versions: [] };
    const re = matcher(query);
    if (!re) return outcome;
    const chosen = new Set(keys);
    const label = `Before replacing “${cutText(query.find.trim(), 60)}”`;
    const stepsOf = stepTextReader(this.db);
    for (const guide of this.scoped(scope)) {
      const edits: GuideEdits = { count: 0, guide: null, steps: new Map() };
      /** Null when nothing in it was replaced. */
      const edited = <T>(stepId: string | null, map: (visit: SpotVisitor) => T): T | null => {
        const before = edits.count;
        const texts = map((spot) => {
          if (!chosen.has(matchKey(guide.id, stepId, spot.field, spot.part))) return spot.value;
          const { text, count } = replaceIn(spot, re, replacement);
          edits.count += count;
          return text;
        });
        return edits.count > before ? texts : null;
      };

      edits.guide = edited(null, (visit) => mapGuideSpots(guide, visit));
      for (const step of stepsOf(guide.id)) {
        const texts = !step.settings.sharedFrom && edited(step.id, (visit) => mapStepSpots(step, visit));
        if (texts) edits.steps.set(step.id, texts);
      }
      if (edits.count === 0) continue;
      const version = this.versions.create(guide.id, label);
      this.write(guide.id, edits);
      outcome.guides += 1;
      outcome.replacements += edits.count;
      outcome.versions.push({ guideId: guide.id, versionId: version.id });
    }
    return outcome;
  }

  private scoped(scope: ReplaceScope): Guide[] {
    if (scope.kind === 'all') {
      const all = this.db.prepare('SELECT * FROM guides ORDER BY title COLLATE NOCASE, id');
      return (all.all() as Row[]).map(toGuide);
    }
    return [...new Set(scope.ids)].flatMap((id) => this.guides.get(id) ?? []);
  }

  private write(guideId: string, edits: GuideEdits): void {
    transaction(this.db, () => {
      const time = this.now();
      for (const [id, texts] of edits.steps) this.steps.write(id, texts, time);
      if (edits.guide) this.guides.update(guideId, edits.guide);
      else this.guides.touch(guideId);
    });
  }
}

function replaceIn({ field, value }: ReplaceSpot, re: RegExp, replacement: string) {
  return (isRich(field) ? replaceHtml : replaceText)(value, re, replacement);
}

/** Rules out the plain steps cheaply. Without character references, a match in rich text is one in its source. */
function mayMatch({ title, description, settings, annotations }: StepTexts, re: RegExp): boolean {
  if (settings !== UNCHANGED_SETTINGS || annotations.length > 0 || description.includes('&')) return true;
  return title.search(re) >= 0 || description.search(re) >= 0;
}

function copyMatches({ title, description, settings }: StepTexts, re: RegExp): number {
  return [{ title, description }, ...settings.textBlocks]
    .flatMap((texts) => [texts.title, plainOf(texts.description)])
    .reduce((sum, text) => sum + (text.match(re)?.length ?? 0), 0);
}
