import { isAnnotation } from '@shared/annotations';
import { noFrame, plainLook } from '@shared/annotations/imageLook';
import { toast } from '@/components/dialogs';
import { isLinked } from '@/editor/linkedSteps';
import { stepById, useEditor } from '@/editor/store';
import { attempt } from '@/lib/actions';
import { stayOpenFor } from '@/lib/stayOpen';
import { fitTexts } from './fitTexts';
import { saveNow } from './saving';
import { Session } from './session';
import type { AnnotateState, GetState, SetState } from './state';

/** What lasts only while one screenshot is shown. */
export const untouched = {
  past: [],
  future: [],
  selected: [],
  base: null,
  editingText: null,
  ocr: null,
} satisfies Partial<AnnotateState>;

function isReadOnly(stepId: string): boolean {
  if (!isLinked(stepId)) return false;
  toast('This step is reusable. Edit it in its reusable steps; every guide that uses it updates.', 'error');
  return true;
}

/** Opening, moving between screenshots and closing. `endGesture` records one that is still under way. */
export function lifecycleActions(set: SetState, get: GetState, endGesture: () => void) {
  let closed: Promise<unknown> = Promise.resolve();
  let pictureWork: Promise<unknown> = Promise.resolve();

  function load(stepId: string, session: Session): Partial<AnnotateState> {
    const step = stepById(stepId);
    if (step) session.show(step);
    return {
      ...untouched,
      stepId,
      annotations: fitTexts(step?.annotations.filter(isAnnotation) ?? []),
      crop: step?.crop ?? null,
      look: { ...plainLook, ...step?.settings.imageLook },
      frame: { ...noFrame, ...step?.settings.frame },
    };
  }

  async function show(stepId: string): Promise<void> {
    const { session } = get();
    if (!session) return;
    await saveNow();
    await attempt(() => useEditor.getState().reload());
    if (get().session !== session || get().closing) return;
    // What was changed during the wait belongs to the step that is being left.
    if (stepId !== get().stepId) endGesture();
    void saveNow();
    set(load(stepId, session));
  }

  async function finish(session: Session): Promise<void> {
    const isGuideOpen = () => useEditor.getState().guideId === session.guideId;
    await pictureWork;
    await saveNow();
    if (get().edited && isGuideOpen()) {
      const states = session.undoStates(await api.steps.snapshot(session.guideId));
      if (isGuideOpen()) useEditor.getState().record('Edit image', ...states);
    }
    await useEditor.getState().reload();
  }

  return {
    async open(stepId: string): Promise<void> {
      if (isReadOnly(stepId)) return;
      await closed;
      const { guideId } = useEditor.getState();
      if (!guideId) return;
      const docBefore = await api.steps.snapshot(guideId);
      if (useEditor.getState().guideId !== guideId) return;
      if (get().session) return show(stepId);
      const session = new Session(guideId, docBefore);
      set({ ...load(stepId, session), session, edited: false, zoom: null });
    },

    /** Runs a change of the open picture itself. Leaving the screenshot waits for it. */
    changePicture(change: () => Promise<void>): Promise<void> {
      const changed = stayOpenFor(change);
      pictureWork = changed.catch(() => {});
      return changed;
    },

    async switchStep(stepId: string): Promise<void> {
      if (isReadOnly(stepId)) return;
      await pictureWork;
      if (stepId !== get().stepId) await show(stepId);
    },

    /** After the core has replaced the screenshot itself. */
    async reloadStep(): Promise<void> {
      const { stepId } = get();
      if (!stepId) return;
      set({ edited: true });
      await show(stepId);
    },

    async close(): Promise<void> {
      const { session, closing } = get();
      if (session && !closing) {
        endGesture();
        set({ closing: true });
        closed = attempt(() => finish(session)).then(() =>
          set({ ...untouched, stepId: null, session: null, closing: false }),
        );
      }
      await closed;
    },
  };
}
