import type { Annotation, CropRect, ImageEdits } from '@shared/annotations';
import type { DrawingDefaults } from '@shared/annotations/drawingDefaults';
import type { ImageFrame, ImageLook } from '@shared/annotations/imageLook';
import type { EditorTool } from '@shared/annotations/tools';
import type { OcrLine } from '@shared/capture';
import type { Session } from './session';

export interface AnnotateState {
  /** The step whose screenshot is open; null while the editor is closed. */
  stepId: string | null;
  session: Session | null;
  /** The window takes no more input, and stays until the guide's undo entry is recorded. */
  closing: boolean;
  /** In drawing order. During a gesture, its preview. */
  annotations: Annotation[];
  crop: CropRect | null;
  look: ImageLook;
  frame: ImageFrame;
  /** The newest entry last, as in `future`. */
  past: ImageEdits[];
  future: ImageEdits[];
  /** The state at the start of the gesture under way. */
  base: ImageEdits | null;
  /** Whether anything was changed since the editor opened. */
  edited: boolean;
  selected: string[];
  tool: EditorTool;
  /** Where the eyedropper returns to. */
  previousTool: EditorTool;
  defaults: DrawingDefaults;
  /** Screen pixels per image pixel; null fits the window. */
  zoom: number | null;
  editingText: string | null;
  ocr: { stepId: string; lines: OcrLine[] } | null;
  ocrLoading: boolean;
  /** While a scan runs that the person asked for. */
  scanning: boolean;
  /** The steps in which the person has something hidden: these blurs become an undoable change. */
  awaited: readonly string[];
}

export type SetState = (patch: Partial<AnnotateState>) => void;
export type GetState = () => AnnotateState;
