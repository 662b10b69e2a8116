import type { Annotation } from '@shared/annotations';
import { type DrawingDefaults, normalizeDefaults } from '@shared/annotations/drawingDefaults';
import { type ImageFrame, type ImageLook, noFrame, plainLook } from '@shared/annotations/imageLook';
import { type EditorTool, picksWords } from '@shared/annotations/tools';
import type { OcrLine } from '@shared/capture';
import { create } from 'zustand';
import { toast } from '@/components/dialogs';
import { stepById, useEditor } from '@/editor/store';
import { attempt } from '@/lib/actions';
import { errorMessage } from '@/lib/errorMessage';
import { readPreference, writePreference } from '@/lib/pageStorage';
import { historyActions } from './history';
import { lifecycleActions, untouched } from './lifecycle';
import { editsSave, settingsSave } from './saving';
import type { AnnotateState } from './state';

const DEFAULTS_KEY = 'dovra.annotate.defaults';

interface AnnotateStore
  extends AnnotateState,
    ReturnType<typeof historyActions>,
    ReturnType<typeof lifecycleActions> {
  setLook(look: ImageLook): void;
  setFrame(frame: ImageFrame): void;
  setTool(tool: EditorTool): void;
  setZoom(zoom: number | null): void;
  select(ids: string[]): void;
  setEditingText(id: string | null): void;
  setDefaults(patch: Partial<DrawingDefaults>): void;
  /** The words of the open screenshot; null when recognition failed, which the person is then told. */
  loadOcr(): Promise<OcrLine[] | null>;
}

/** The one screenshot that is being edited. */
export const useAnnotate = create<AnnotateStore>((set, get) => {
  const history = historyActions(set, get);
  let readings = 0;
  return {
    ...untouched,
    stepId: null,
    session: null,
    closing: false,
    annotations: [],
    crop: null,
    look: plainLook,
    frame: noFrame,
    edited: false,
    tool: 'select',
    previousTool: 'select',
    defaults: normalizeDefaults(readPreference(DEFAULTS_KEY)),
    zoom: null,
    ocrLoading: false,
    scanning: false,
    awaited: [],

    ...history,
    ...lifecycleActions(set, get, history.end),

    setLook(look) {
      const { stepId } = get();
      if (!stepId) return;
      set({ look, edited: true });
      settingsSave.schedule(stepId, { imageLook: look });
    },

    setFrame(frame) {
      const { stepId } = get();
      if (!stepId) return;
      set({ frame, edited: true });
      settingsSave.schedule(stepId, { frame });
    },

    setTool(tool) {
      const { tool: old, previousTool, selected } = get();
      const backFromSampling = old === 'eyedropper' && !picksWords(tool) && tool !== 'crop';
      const keepsSelection = tool === 'select' || tool === 'eyedropper' || backFromSampling;
      const returnsTo = old === 'eyedropper' ? previousTool : old;
      set({
        tool,
        previousTool: tool === 'eyedropper' ? returnsTo : tool,
        editingText: null,
        selected: keepsSelection ? selected : [],
      });
    },

    setZoom: (zoom) => set({ zoom: zoom === null ? null : Math.min(8, Math.max(0.1, zoom)) }),
    select: (selected) => set({ selected }),
    setEditingText: (editingText) => set({ editingText }),

    setDefaults(patch) {
      set({ defaults: { ...get().defaults, ...patch } });
      writePreference(DEFAULTS_KEY, get().defaults);
    },

    async loadOcr() {
      const { stepId, ocr } = get();
      if (!stepId) return [];
      if (ocr?.stepId === stepId) return ocr.lines;
      const file = stepById(stepId)?.imagePath;
      readings += 1;
      set({ ocrLoading: true });
      try {
        const lines = await api.steps.ocrWords(stepId);
        if (get().stepId === stepId && stepById(stepId)?.imagePath === file) set({ ocr: { stepId, lines } });
        return lines;
      } catch (error) {
        toast(`Text recognition failed: ${errorMessage(error)}`, 'error');
        return null;
      } finally {
        readings -= 1;
        set({ ocrLoading: readings > 0 });
      }
    },
  };
});

/** The store as it is now, for event handlers. */
export const annotate = () => useAnnotate.getState();

useEditor.subscribe(({ steps }, before) => {
  const { session, stepId, awaited, adopt, reloadStep } = annotate();
  const step = stepById(stepId);
  if (!session || !step?.imagePath || steps === before.steps) return;
  if (step.imagePath !== before.steps.find(({ id }) => id === stepId)?.imagePath) {
    // The working marks belong to a picture that has been replaced.
    editsSave.drop();
    void reloadStep();
  } else if (!awaited.includes(step.id)) adopt(session.unseen(step));
});

/** In drawing order. */
export function selectedMarks({ annotations, selected }: AnnotateState = annotate()): Annotation[] {
  return annotations.filter(({ id }) => selected.includes(id));
}

export async function openImageEditor(stepId: string): Promise<void> {
  await attempt(() => annotate().open(stepId));
}
