/** The most that is taken over of a package from outside. */
export const LIMITS = {
  steps: 5_000,
  /** Pictures that a step has shown. */
  pictures: 200,
  /** Those of all steps that are gone. */
  hidden: 5_000,
  /** Ancestors of one step. */
  depth: 30,
  annotations: 3_000,
  /** At this depth inside an annotation, lists and objects are no longer taken. */
  annotationDepth: 6,
  annotationItems: 5_000,
  textBlocks: 100,
  branches: 50,
  tags: 100,
  folders: 20,
  placeholders: 200,
  id: 200,
  title: 2_000,
  text: 1_000_000,
  /** Any text inside an annotation. */
  string: 20_000,
  /** The largest number, either way. */
  coordinate: 1_000_000,
} as const;
