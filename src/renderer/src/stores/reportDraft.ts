import { create } from 'zustand';

export interface AttachedImage {
  id: string;
  /** A JPEG file. */
  bytes: Uint8Array<ArrayBuffer>;
}

export interface ReportDraft {
  title: string;
  description: string;
  steps: string;
  expected: string;
  contact: string;
  category: 'capture' | 'editing' | 'export' | 'publishing' | 'sync' | 'other';
  frequency: 'once' | 'sometimes' | 'always';
  /** Whether to include them. */
  diagnostics: boolean;
  errors: boolean;
  images: AttachedImage[];
}

export const emptyDraft: ReportDraft = {
  title: '',
  description: '',
  steps: '',
  expected: '',
  contact: '',
  category: 'other',
  frequency: 'sometimes',
  diagnostics: true,
  errors: true,
  images: [],
};

/** The problem report being written. It outlives the page that shows it. */
export const useReportDraft = create<ReportDraft>(() => emptyDraft);
