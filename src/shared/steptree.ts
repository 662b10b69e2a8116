/** The least the tree functions need of a step. */
export interface TreeItem {
  id: string;
  parentId: string | null;
  orderIndex: number;
}

export interface OutlineItem {
  id: string;
  parentId: string | null;
  depth: number;
  /** Dotted path such as "2.1"; empty for an unnumbered step. */
  number: string;
}

export interface Placement {
  id: string;
  parentId: string | null;
  orderIndex: number;
}

export type MoveTarget = { kind: 'before' | 'after' | 'inside'; id: string } | { kind: 'end' };
