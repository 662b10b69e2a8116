import { type Approval, wasApproved } from '../approval';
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
    signoff: signoffAfter(sop.signoff, facts),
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

function signoffAfter(rows: SignoffRow[], facts: ApprovalFacts): SignoffRow[] {
  const { approvedBy, date } = facts;
  const own = rowsToSign(rows, approvedBy);
  const signed = rows.map((row) => {
    if (own.includes(row)) return { ...row, name: approvedBy, date };
    if (isAuthorRole(row.role) && !row.name.trim()) {
      return { ...row, name: facts.author, date: facts.requestDate };
    }
    return isApproverRole(row.role) && !facts.isUnchanged ? { ...row, date: '' } : row;
  });
  return own.length > 0 ? signed : [...signed, { role: 'Approved by', name: approvedBy, date }];
}

const isApprovedIn =
  (history: Approval['history']) =>
  ({ revision }: Pick<SopRevision, 'revision'>) =>
    history.some((entry) => entry.action === 'approved' && entry.revision.trim() === revision.trim());

/**
 * The document information of a copy, which nobody approved: without what approvals wrote into it. What a person typed
 * there stays. Only approvals date the sign-off table.
 */
export function withoutSignOff(sop: SopInfo, { history }: Approval): SopInfo {
  const approvals = history.filter(({ action }) => action === 'approved');
  if (approvals.length === 0) return sop;
  const isApproved = isApprovedIn(history);
  const changes = [INITIAL, UPDATED, ...approvals.map(({ note }) => note)];
  const people = history.map(({ by }) => by);
  const dates = [...sop.signoff, ...sop.revisions.filter(isApproved)].map(({ date }) => date);
  return {
    ...sop,
    effectiveDate: dates.includes(sop.effectiveDate) ? '' : sop.effectiveDate,
    approver: approvals.some(({ by }) => by === sop.approver) ? '' : sop.approver,
    revisions: sop.revisions.flatMap((row) => {
      if (!isApproved(row)) return row;
      return changes.includes(row.change) ? [] : { ...row, date: '', author: '' };
    }),
    signoff: sop.signoff.map(({ role, name, date }) => ({
      role,
      name: date && people.includes(name) ? '' : name,
      date: '',
    })),
  };
}

/**
 * The document information that a copy brings back to its original. What an approval wrote here holds, and a blank in
 * the copy replaces nothing: an approval of the copy may have written there, which is then taken out.
 */
export function returnedSop(copy: SopInfo, own: SopInfo, approval: Approval): SopInfo {
  const isApproved = isApprovedIn(approval.history);
  // The three belong together: they tell what was approved, when and by whom. The copy may be of an older revision.
  const { revision, effectiveDate, approver } = isApproved(own) || isApproved(copy) ? own : copy;
  // A row that the copy lacks may be newer than the copy. An approved document loses none.
  const keepsAll = () => wasApproved(approval);
  // An approval of the copy may have written over the row of its revision.
  const current = [own, copy].map((sop) => sop.revision.trim());
  const stays = (row: SopRevision) => keepsAll() || current.includes(row.revision.trim());
  const isSigned = ({ date }: SignoffRow) => date !== '';
  return {
    ...copy,
    revision,
    effectiveDate: effectiveDate || own.effectiveDate,
    approver: approver || own.approver,
    revisions: returnedRows(
      copy.revisions,
      own.revisions,
      ['revision', 'change', 'date', 'author'],
      isApproved,
      stays,
    ),
    signoff: returnedRows(copy.signoff, own.signoff, ['role', 'name', 'date'], isSigned, keepsAll),
  };
}

/** Approved or signed rows, which hold, are never changed or left out. Others stay or go when the copy lacks them. */
function returnedRows<Row extends { [Field in keyof Row]: string }>(
  copy: Row[],
  own: Row[],
  [key, text, ...more]: [keyof Row, keyof Row, ...(keyof Row)[]],
  holds: (row: Row) => boolean,
  stays: (row: Row) => boolean,
): Row[] {
  const left = [...own];
  const partners = new Map<Row, Row>();
  // The surest pairs of all rows first, so that a new row takes no other's partner.
  for (const alike of [[key, text, ...more], [key, text], [key], [text, ...more]])
    for (const row of copy.filter((row) => !partners.has(row))) {
      // Beside a row that holds, a text that a person typed has a row of its own.
      const fits = (known: Row) => !holds(known) || [known[text], '', INITIAL, UPDATED].includes(row[text]);
      const isAlike = (known: Row) => alike.every((field) => known[field].trim() === row[field].trim());
      const known = left.find((known) => isAlike(known) && fits(known));
      if (!known) continue;
      partners.set(row, known);
      left.splice(left.indexOf(known), 1);
    }
  const rows = copy.map((row) => {
    const known = partners.get(row);
    const filled = Object.entries(row).filter(([, cell]) => cell !== '');
    return known && holds(known) ? known : { ...row, ...known, ...Object.fromEntries(filled) };
  });
  for (const row of left) if (holds(row) || stays(row)) rows.splice(own.indexOf(row), 0, row);
  return rows.slice(-MAX_ROWS);
}
