/** What the approval operations take and answer beside the guide itself. */

export interface LocalReviewRequest {
  reviewer: string;
  note: string;
}

interface ReviewSnapshotStep {
  title: string;
  text: string;
  /** A JPEG data address. */
  image: string | null;
  blocks: { title: string; text: string }[];
}

/** The copy of a guide that an e-mailed reviewer reads. */
export interface ReviewSnapshot {
  title: string;
  intro: string;
  steps: ReviewSnapshotStep[];
}

export interface EmailReviewRequest extends LocalReviewRequest {
  email: true;
  revision: string;
  /** The guide's change time and the placeholders that the snapshot was made from. */
  expectedUpdatedAt: string;
  expectedContext: string;
  snapshot: ReviewSnapshot;
}

export interface ApproveInput {
  revision: string;
  change: string;
  /** Dates as the document shows them. */
  date: string;
  requestDate: string;
  /** The fingerprint of the content that the person has seen. */
  seen?: string;
}

export interface ApprovalChange {
  label: string;
  before: string;
  after: string;
}

export interface ApprovalComparison {
  /** False when the approved copy is gone. */
  available: boolean;
  revision: string;
  changes: ApprovalChange[];
  note?: string;
}
