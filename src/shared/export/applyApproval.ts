import type { Approval } from '../approval';
import type { GuideSettings } from '../records';
import { MAX_ROWS, type SignoffRow, type SopInfo, type SopRevision } from './sop';

/** What an approval writes into the document. Dates are formatted as the person sees them. */
interface ApprovalFacts {
  revision: string;
  date: string;
  approvedBy: string;
  /** Who asked for the approval. */
  author: string;
  requestDate: string;
  change: string;
  /** Whether the document is still as it was last approved, so that earlier signatures hold. */
  isUnchanged?: boolean;
}

/** What an approval notes of a revision when nobody says what changed. */
const INITIAL = 'Initial release';
const UPDATED = 'Updated';

/** Whoever signs, approves, but not a designer or an assignee. */
export function isApproverRole(role: string): boolean {
  return /approv|(?<!de|as)sign/i.test(role);
}

function isAuthorRole(role: string): boolean {
  return /prepar|author|writ|owner|creat/i.test(role);
}

export function applyApproval(sop: SopInfo, facts: ApprovalFacts): SopInfo {
  return {
    ...sop,
    revision: facts.revision,
    effectiveDate: facts.date,
    approver: facts.approvedBy,
    revisions: revisionsAfter(sop, facts),
    signoff: signoffAfter(sop, facts),
  };
}

function revisionsAfter(sop: SopInfo, { revision, date, author, change }: ApprovalFacts): SopRevision[] {
  const isApproved = (other: string) => other.trim() === revision.trim();
  const rows = sop.revisions.filter((row) => row.revision || row.date || row.author || row.change);
  if (rows.length === 0 && sop.revision.trim() && !isApproved(sop.revision)) {
    const { effectiveDate, owner } = sop;
    rows.push({ revision: sop.revision, date: effectiveDate, author: owner, change: INITIAL });
  }
  const place = rows.findIndex((other) => isApproved(other.revision));
  const noted = rows[place]?.change || (rows.length > 0 ? UPDATED : INITIAL);
  const row = { revision, date, author, change: change || noted };
  // A full history gives up its oldest row, not the one just approved.
  return place < 0 ? [...rows, row].slice(-MAX_ROWS) : rows.with(place, row);
}

/** Whoever decides by e-mail is named with the address: "Ann (ann@example.com)". */
const nameOf = (person: string) => person.split(/[(<]/)[0]!.trim().toLowerCase();

/**
 * A single approver row is signed by whoever approves. Among several, nobody signs in the place of another who is named
 * there: the approver signs the rows with their name, else the blank ones, else a new one.
 */
function rowsToSign(rows: readonly SignoffRow[], approvedBy: string): SignoffRow[] {
  const approvers = rows.filter(({ role }) => isApproverRole(role));
  if (approvers.length === 1) return approvers;
  const own = approvers.filter(({ name }) => nameOf(name) === nameOf(approvedBy));
  return own.length > 0 ? own : approvers.filter(({ name }) => !name.trim());
}

function signoffAfter({ signoff: rows, revisions }: SopInfo, facts: ApprovalFacts): SignoffRow[] {
  const { approvedBy, date } = facts;
  const own = rowsToSign(rows, approvedBy);
  const signed = rows.map((row) => {
    if (own.includes(row)) return { ...row, name: approvedBy, date };
    if (row.date && facts.isUnchanged) return row;
    if (isApproverRole(row.role)) return { ...row, date: '' };
    // Any other name was typed by hand.
    const isOpen = !row.name.trim() || (row.date && revisions.some(({ author }) => author === row.name));
    return isAuthorRole(row.role) && isOpen ? { ...row, name: facts.author, date: facts.requestDate } : row;
  });
  return own.length > 0 ? signed : [...signed, { role: 'Approved by', name: approvedBy, date }];
}

/**
 * The document information of a copy, which nobody approved. What approvals signed goes; the revisions stay, without date
 * and author. Only approvals date the sign-off table.
 */
export function withoutSignOff(sop: SopInfo, { history }: Approval): SopInfo {
  const approvals = history.filter(({ action }) => action === 'approved');
  if (approvals.length === 0) return sop;
  const isApproved = (row: SopRevision) =>
    approvals.some(({ revision }) => revision.trim() === row.revision.trim());
  const dates = [...sop.signoff, ...sop.revisions.filter(isApproved)].map(({ date }) => date);
  return {
    ...sop,
    effectiveDate: dates.includes(sop.effectiveDate) ? '' : sop.effectiveDate,
    approver: approvals.some(({ by }) => by === sop.approver) ? '' : sop.approver,
    revisions: sop.revisions.map((row) => (isApproved(row) ? { ...row, date: '', author: '' } : row)),
    signoff: sop.signoff.map((row) => (row.date ? { role: row.role, name: '', date: '' } : row)),
  };
}

type SignedOff = Pick<GuideSettings, 'sop' | 'approval'>;

const lastApproval = ({ history }: Approval) =>
  history.findLast(({ action }) => action === 'approved')?.at ?? '';

/**
 * The document information of a guide once another state of it arrives. What an approval wrote stays until something arrives
 * that was approved as late.
 */
export function keepSignOff(arriving: SignedOff, { sop, approval }: SignedOff): SopInfo {
  if (lastApproval(arriving.approval) >= lastApproval(approval)) return arriving.sop;
  const { revision, effectiveDate, approver, revisions, signoff } = sop;
  return { ...arriving.sop, revision, effectiveDate, approver, revisions, signoff };
}
