import { userInfo } from 'node:os';
import {
  type Approval,
  type ApprovalAction,
  type ApprovalEvent,
  normalizeApproval,
  wasApproved,
} from '@shared/approval';
import type { ApprovalComparison, ApproveInput, LocalReviewRequest } from '@shared/approval/requests';
import { approvalState } from '@shared/approval/state';
import { applyApproval } from '@shared/export/applyApproval';
import { cutText } from '@shared/json';
import type { Guide, Placeholder } from '@shared/records';
import { type Clock, transaction } from '../db/database';
import type { GuideRepo } from '../db/guides';
import { stepContentReader } from '../db/stepContent';
import type { StepRepo } from '../db/steps';
import { keepInStep } from '../db/syncState';
import type { GuideVersionData, VersionRepo } from '../db/versions';
import { PlainError } from '../errors';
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
  /** Resolves once the guide's queued scans have added their blurs. */
  scanned: (guideId: string) => Promise<void>;
}

/** Who decided on the online service, and when. */
export interface DecisionIdentity {
  by: string;
  at: string;
}

interface Fingerprints {
  updatedAt: string;
  context: string;
  fingerprint: string;
  /** Worked out when the guide seems to have changed. */
  asApproved?: string[];
}

const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim();

/** Keeps each guide's approval record, and tells whether an approved guide has changed since. */
export class ApprovalService {
  /** Keyed by the guide's change time, which every write of content moves. */
  private readonly cache = new Map<string, Fingerprints>();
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
    return this.known(guide).fingerprint;
  }

  /** Whether the guide still has the content that this fingerprint was taken of. */
  isSame(guide: Guide, fingerprint: string): boolean {
    const known = this.known(guide);
    if (known.fingerprint === fingerprint) return true;
    known.asApproved ??= this.asApproved(guide);
    return known.asApproved.includes(fingerprint);
  }

  /** The fingerprint of what the person looks over before approving it: with the blurs that queued scans still add. */
  async seen(guideId: string): Promise<string> {
    await this.uses.scanned(guideId);
    return this.fingerprint(this.uses.guides.require(guideId));
  }

  private known(guide: Guide): Fingerprints {
    const { id, updatedAt } = guide;
    const context = this.context();
    const known = this.cache.get(id);
    if (known?.updatedAt === updatedAt && known.context === context) return known;
    const fingerprint = contentFingerprint(guide, this.contentOf(id), context);
    const taken: Fingerprints = { updatedAt, context, fingerprint };
    this.cache.set(id, taken);
    return taken;
  }

  /**
   * The fingerprints with the links to reusable steps that the guide had when it was approved: no reader sees whether a
   * step is linked. Those in the history are without links, and earlier versions also covered the links' stamps.
   */
  private asApproved(guide: Guide): string[] {
    const steps = this.contentOf(guide.id);
    const approved = this.approvedCopy(guide)?.steps ?? [];
    const links = new Map(approved.map(({ id, settings }) => [id, settings?.sharedFrom ?? null]));
    const hasLinks = [...links.values()].some(Boolean) || steps.some(({ settings }) => settings.sharedFrom);
    if (!hasLinks) return [];
    return [null, { stamp: '' }, {}].map((stamp) =>
      contentFingerprint(guide, steps, this.context(), ({ id }) => {
        const link = stamp && links.get(id);
        return link ? { ...link, ...stamp } : null;
      }),
    );
  }

  /** Content that equals the approved revision is approved, whatever became of a later request. */
  decorate<G extends Guide>(guide: G): G {
    const { approval } = guide.settings;
    const { status, fingerprint, approvedAt, history } = approval;
    const isWaiting = approvalState(guide, Date.now()) === 'review';
    if (!fingerprint || status === 'none' || isWaiting) return guide;
    // The history's fingerprint leaves links out: it matches unlinked steps even when the approved version is deleted.
    const signed = history.find(({ action, at }) => action === 'approved' && at === approvedAt)?.fingerprint;
    const approvalChanged = !this.isSame(guide, fingerprint) && !(signed && this.isSame(guide, signed));
    if (status === 'approved') return { ...guide, approvalChanged };
    if (approvalChanged) return guide;
    const settings = { ...guide.settings, approval: { ...approval, status: 'approved' } };
    return { ...guide, settings, approvalChanged };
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
    const guide = guides.require(guideId);
    if (input.seen && input.seen !== this.fingerprint(guide))
      throw new PlainError(
        'The guide changed after this form was opened. Look it over, then approve it again.',
      );
    const { approval, sop } = guide.settings;
    const revision = cutText(input.revision.trim(), 40);
    if (!revision) throw new PlainError('Enter the revision being approved, e.g. 1.0');
    const typed = sop.revisions.find((row) => row.revision.trim() === revision)?.change ?? '';
    // The form offers the text that the row has already: left as it is, it stays the person's own.
    const change = oneLine(input.change) === oneLine(typed) ? '' : input.change;
    const event = { ...this.event('approved', change, identity), revision };
    const isApproved = ({ action }: ApprovalEvent) => action === 'approved';
    const last = approval.history.findLast(isApproved)?.fingerprint ?? approval.fingerprint;
    const signed = applyApproval(sop, {
      revision,
      date: input.date,
      approvedBy: event.by,
      author: (approval.status === 'review' && approval.requestedBy) || event.by,
      requestDate: input.requestDate || input.date,
      change: change.trim(),
      isUnchanged: !!last && this.isSame(guide, last),
    });
    return this.atomically(() => {
      const written = guides.update(guideId, { settings: { sop: signed } });
      // Other computers may lack the reusable steps that the guide links to, or know them by other ids.
      const fingerprint = contentFingerprint(written, this.contentOf(guideId), this.context(), () => null);
      const approved = this.record(
        written,
        { ...event, fingerprint },
        {
          status: 'approved',
          approvedBy: event.by,
          approvedAt: event.at,
          revision,
          fingerprint: this.fingerprint(written),
          approvedContext: sha256(this.context()),
        },
      );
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
    const steps = this.contentOf(guideId);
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
    keepInStep(this.uses.steps.db, guide.id, guide.updatedAt, saved.updatedAt);
    return this.decorate(saved);
  }

  atomically<T>(work: () => T): T {
    return transaction(this.uses.steps.db, work);
  }

  private context(): string {
    return JSON.stringify(this.uses.contentContext());
  }
}
