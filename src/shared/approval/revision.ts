import type { SopInfo } from '../export/sop';
import { type Approval, wasApproved } from '.';

const FIRST_REVISION = '1.0';

/** Counts the last number up, else the last letter. */
export function nextRevision(current: string): string {
  const revision = current.trim();
  if (!revision) return FIRST_REVISION;
  if (/\d/.test(revision)) return revision.replace(/\d+(?=\D*$)/, (digits) => `${BigInt(digits) + 1n}`);
  if (!/[A-Ya-y]$/.test(revision)) return `${revision}.1`;
  return revision.slice(0, -1) + String.fromCharCode(revision.charCodeAt(revision.length - 1) + 1);
}

/** The revision to offer when the guide is approved. */
export function suggestedRevision(approval: Approval, sop: SopInfo): string {
  if (!wasApproved(approval)) return sop.revision.trim() || FIRST_REVISION;
  // An older version that was restored names a revision that others followed.
  const given = approval.history.map(({ revision }) => revision.trim());
  let next = nextRevision(sop.revision);
  while (given.includes(next)) next = nextRevision(next);
  return next;
}
