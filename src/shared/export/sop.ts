import { cutText, type JsonObject, objectOrNull, objectsIn, textOr } from '../json';

export interface SopRevision {
  revision: string;
  date: string;
  author: string;
  change: string;
}

export interface SignoffRow {
  role: string;
  name: string;
  date: string;
}

/** A guide's document information. */
export interface SopInfo {
  docNumber: string;
  revision: string;
  effectiveDate: string;
  owner: string;
  approver: string;
  department: string;
  purpose: string;
  scope: string;
  responsibilities: string;
  definitions: string;
  prerequisites: string;
  revisions: SopRevision[];
  signoff: SignoffRow[];
}

export const emptySop: SopInfo = {
  docNumber: '',
  revision: '1.0',
  effectiveDate: '',
  owner: '',
  approver: '',
  department: '',
  purpose: '',
  scope: '',
  responsibilities: '',
  definitions: '',
  prerequisites: '',
  revisions: [],
  signoff: [
    { role: 'Prepared by', name: '', date: '' },
    { role: 'Approved by', name: '', date: '' },
  ],
};

export const MAX_ROWS = 100;
const MAX_CELL = 500;
const MAX_SECTION = 4000;

export function normalizeSop(value: unknown): SopInfo {
  const saved = objectOrNull(value) ?? {};
  return {
    docNumber: cutText(saved.docNumber, 120),
    revision: cutText(textOr(saved.revision, emptySop.revision), 40),
    effectiveDate: cutText(saved.effectiveDate, 60),
    owner: cutText(saved.owner, 120),
    approver: cutText(saved.approver, 400),
    department: cutText(saved.department, 120),
    purpose: cutText(saved.purpose, MAX_SECTION),
    scope: cutText(saved.scope, MAX_SECTION),
    responsibilities: cutText(saved.responsibilities, MAX_SECTION),
    definitions: cutText(saved.definitions, MAX_SECTION),
    prerequisites: cutText(saved.prerequisites, MAX_SECTION),
    revisions: rows(saved.revisions, ({ revision, date, author, change }) => ({
      revision: cutText(revision, MAX_CELL),
      date: cutText(date, MAX_CELL),
      author: cutText(author, MAX_CELL),
      change: cutText(change, MAX_CELL),
    })),
    signoff: rows(
      Array.isArray(saved.signoff) ? saved.signoff : emptySop.signoff,
      ({ role, name, date }) => ({
        role: cutText(role, MAX_CELL),
        name: cutText(name, MAX_CELL),
        date: cutText(date, MAX_CELL),
      }),
    ),
  };
}

function rows<Row>(saved: unknown, read: (row: JsonObject) => Row): Row[] {
  return objectsIn(saved).slice(0, MAX_ROWS).map(read);
}
