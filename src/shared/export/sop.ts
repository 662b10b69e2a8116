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
