export type ImportSource = 'dovra' | 'folge' | 'backup';

/** One guide that can be imported. */
export interface ImportCandidate {
  key: string;
  source: ImportSource;
  /** Empty for a library that is read in place. */
  file: string;
  title: string;
  stepCount: number;
  /** Folder titles, outermost first. */
  folderPath: string[];
  /** The guide here that came from the same origin before. */
  existingId: string | null;
  updatedAt: string;
}

export interface ImportPreview {
  candidates: ImportCandidate[];
  errors: { file: string; message: string }[];
}

export interface ImportOptions {
  /** Absent: every candidate. */
  keys?: string[];
  /** A folder id, null for the top level, or "keep" to make each guide's own folders again. */
  folderId: string | null;
  conflict: 'copy' | 'replace';
}

interface ImportedGuide {
  key: string;
  title: string;
  guideId: string;
  replaced: boolean;
}

export interface ImportResult {
  imported: ImportedGuide[];
  errors: { title: string; message: string }[];
  /** The steps that came in without their pictures, which are damaged in the file. */
  lostPictures: string[];
  /** Where a picture that came back changed was not taken over, as something is hidden on the one here. */
  keptPictures: string[];
}

export interface FolgeLibrary {
  path: string;
  candidates: ImportCandidate[];
}
