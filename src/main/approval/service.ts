import { userInfo } from 'node:os';
import {
  type Approval,
  type ApprovalAction,
  type ApprovalEvent,
  normalizeApproval,
  wasApproved,
} from '@shared/approval';
import type { ApprovalComparison, ApproveInput, LocalReviewRequest } from '@shared/approval/requests';
import { applyApproval } from '@shared/export/applyApproval';
import { cutText } from '@shared/json';
import type { Guide, Placeholder } from '@shared/records';
import { type Clock, transaction } from '../db/database';
import type { GuideRepo } from '../db/guides';
import { stepContentReader } from '../db/stepContent';
import type { StepRepo } from '../db/steps';
import type { GuideVersionData, VersionRepo } from '../db/versions';
import { PlainError } from '../errors';
import { keepInStep } from '../sync/links';
import { compareApprovalContent } from './comparison';
import { contentFingerprint, sha256 } from './fingerprint';

interface ApprovalUses {
  guides: GuideRepo;
  steps: StepRepo;
  versions: VersionRepo;
  userName: () => string;
  now: Clock;
  /** The global placeholders: they are part of what is approved. */
  contentContext: () => Placeholder[];
}

/** Who decided on the online service, and when. */
export interface DecisionIdentity {
  by: string;
  at: string;
}

/** Keeps each guide's approval record, and tells whether an approved guide has changed since. */
export class ApprovalService {
  /** Keyed by the guide's change time, which every write of content moves. */
  private readonly cache = new Map<string, { updatedAt: string; context: string; fingerprints: string[] }>();
  private readonly contentOf;

  constructor(private readonly uses: ApprovalUses) {
    this.contentOf = stepContentReader(uses.steps.db);
  }

  who(): string {
    try {
      return this.uses.userName().trim() || userInfo().username;
    } catch {
      return 'Unknown';
    }
  }

  fingerprint(guide: Guide): string {
    return this.fingerprints(guide)[0]!;
  }

  /** Whether the guide still has the content that this fingerprint was taken of. */
  isSame(guide: Guide, fingerprint: string): boolean {
    return this.fingerprints(guide).includes(fingerprint);
  }

  private fingerprints(guide: Guide): string[] {
    const { id, updatedAt } = guide;
    const context = this.context();
    const known = this.cache.get(id);
    if (known?.updatedAt === updatedAt && known.context === context) return known.fingerprints;
    const steps = this.contentOf(id);
    const fingerprints = [contentFingerprint(guide, steps, context)];
    if (steps.some(({ settings }) => settings.sharedFrom)) {
      const stamps = this.approvedStamps(guide);
      fingerprints.push(
        contentFingerprint(guide, steps, context, ({ insertId, stamp }) => stamps.get(insertId) ?? stamp),
      );
    }
    this.cache.set(id, { updatedAt, context, fingerprints });
    return fingerprints;
  }

  /** Fingerprints of earlier versions cover the stamps that linked copies had when the guide was approved. */
  private approvedStamps(guide: Guide): Map<string, string> {
    const links = this.approvedCopy(guide)?.steps.flatMap(({ settings }) => settings?.sharedFrom ?? []);
    return new Map(links?.map(({ insertId, stamp }) => [insertId, stamp]));
  }

  decorate<G extends Guide>(guide: G): G {
    const { status, fingerprint } = guide.settings.approval;
    if (status !== 'approved' || !fingerprint) return guide;
    return { ...guide, approvalChanged: !this.isSame(guide, fingerprint) };
  }

  request(guideId: string, { reviewer, note }: LocalReviewRequest): Guide {
    const event = this.event('requested', note);
    return this.record(this.uses.guides.require(guideId), event, {
      status: 'review',
      reviewer: reviewer.trim(),
      requestedBy: event.by,
      requestedAt: event.at,
    });
  }

  /** Also fills in the document information, and saves the version that later comparisons start from. */
  approve(guideId: string, input: ApproveInput, identity?: DecisionIdentity): Guide {
    const { guides, versions } = this.uses;
    const { approval, sop } = guides.require(guideId).settings;
    const revision = cutText(input.revision.trim(), 40);
    if (!revision) throw new PlainError('Enter the revision being approved, e.g. 1.0');
    const event = { ...this.event('approved', input.change, identity), revision };
    const signed = applyApproval(sop, {
      revision,
      date: input.date,
      approvedBy: event.by,
      author: (approval.status === 'review' && approval.requestedBy) || event.by,
      requestDate: input.requestDate || input.date,
      change: input.change.trim(),
    });
    return this.atomically(() => {
      const written = guides.update(guideId, { settings: { sop: signed } });
      const approved = this.record(written, event, {
        status: 'approved',
        approvedBy: event.by,
        approvedAt: event.at,
        revision,
        fingerprint: this.fingerprint(written),
        approvedContext: sha256(this.context()),
      });
      const version = versions.create(guideId, `Approved: revision ${revision}`);
      return this.save(approved, { approvedVersionId: version.id });
    });
  }

  requestChanges(guideId: string, note: string, identity?: DecisionIdentity): Guide {
    const event = this.event('changes-requested', note, identity);
    return this.record(this.uses.guides.require(guideId), event, { status: 'draft' });
  }

  withdraw(guideId: string): Guide {
    const guide = this.uses.guides.require(guideId);
    const status = wasApproved(guide.settings.approval) ? 'draft' : 'none';
    return this.record(guide, this.event('withdrawn'), { status, reviewer: '' });
  }

  comparison(guideId: string): ApprovalComparison {
    const guide = this.uses.guides.require(guideId);
    const { revision, approvedContext } = guide.settings.approval;
    const approved = this.approvedCopy(guide);
    if (!approved) {
      const note = 'The approved version is no longer available for comparison.';
      return { available: false, revision, changes: [], note };
    }
    const steps = this.uses.steps.snapshot(guideId, { text: true }).filter((step) => step.deletedAt === null);
    return {
      available: true,
      revision,
      changes: compareApprovalContent(approved, { guide, steps }, approvedContext, sha256(this.context())),
      ...(!approvedContext && {
        note: 'Global placeholder values were not recorded for this older approval.',
      }),
    };
  }

  /** Older records do not name their version; it is the one that holds the same approval. */
  private approvedCopy({ id, settings }: Guide): GuideVersionData | null {
    const { versions } = this.uses;
    const { approvedVersionId, approvedAt, fingerprint } = settings.approval;
    if (approvedVersionId) return versions.content(approvedVersionId, id);
    if (!approvedAt) return null;
    for (const version of versions.list(id)) {
      const content = versions.content(version.id, id);
      const held = content?.guide.settings.approval;
      if (held?.approvedAt === approvedAt && held.fingerprint === fingerprint) return content;
    }
    return null;
  }

  event(action: ApprovalAction, note = '', identity?: DecisionIdentity): ApprovalEvent {
    const { at, by } = identity ?? { at: this.uses.now(), by: this.who() };
    return { action, at, by, note: note.trim(), revision: '' };
  }

  /** Saves the changes with the event appended to the history. */
  record(guide: Guide, event: ApprovalEvent, changes: Partial<Approval>): Guide {
    return this.save(guide, { ...changes, history: [...guide.settings.approval.history, event] });
  }

  /** Changes members of the record of a guide that was just read; an undefined one is removed. */
  save(guide: Guide, changes: Partial<Approval>): Guide {
    const approval = normalizeApproval({ ...guide.settings.approval, ...changes });
    const saved = this.uses.guides.update(guide.id, { settings: { approval } });
    const known = this.cache.get(guide.id);
    if (known?.updatedAt === guide.updatedAt) known.updatedAt = saved.updatedAt;
    keepInStep(this.uses.steps.db, guide, saved);
    return this.decorate(saved);
  }

  atomically<T>(work: () => T): T {
    return transaction(this.uses.steps.db, work);
  }

  private context(): string {
    return JSON.stringify(this.uses.contentContext());
  }
}
