import type { RearrangeAction, ReplaceSource } from '@shared/library';
import type { BlockType, Branch, Callout, StepStatus } from '@shared/records';
import type { MoveTarget } from '@shared/steptree';
import { confirm, prompt, toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
import { stayOpenFor } from '@/lib/stayOpen';
import { addBlurs } from './addBlurs';
import { focusField, focusSoon } from './focusNew';
import { afterOf, type InsertionPoint, place } from './insertionPoint';
import { changeable, deletable } from './linkedSteps';
import { type StepRef, saveSettings, writeSettings } from './stepSettings';
import { stepById, useEditor } from './store';
import { awaitField } from './strayTyping';

type Mutate = ReturnType<typeof useEditor.getState>['mutate'];

const mutate: Mutate = (...change) => useEditor.getState().mutate(...change);

const countOf = (ids: readonly unknown[]) => plural(ids.length, 'step');

const trashed = (ids: readonly unknown[]) => `Moved ${countOf(ids)} to deleted steps. Ctrl+Z to undo.`;

const REARRANGE_LABELS: Record<RearrangeAction, string> = {
  indent: 'Indent',
  outdent: 'Outdent',
  up: 'Move up',
  down: 'Move down',
};

/** The steps that a command acts on when none are named: the selection, or else the active step. */
export function targets(): string[] {
  const { selected, active } = useEditor.getState();
  if (selected.length > 0) return selected;
  return active ? [active] : [];
}

async function addImages(
  at: InsertionPoint,
  add: (guideId: string, after: string | null) => Promise<{ id: string }[]>,
): Promise<void> {
  const added = await mutate('Add images', async (guideId) => {
    const made = await add(guideId, afterOf(at));
    await place(
      made.map((step) => step.id),
      at,
    );
    return made;
  });
  if (!added?.length) return;
  activateLast(added);
  toast(`Added ${countOf(added)}`);
}

/** The next picture goes behind these, so that pictures added one by one keep their order. */
function activateLast(steps: { id: string }[]): void {
  useEditor.getState().setActive(steps.at(-1)!.id);
}

/** Selects the first of the steps that a change made. */
function selectFirst(ids: string[] | undefined): void {
  if (ids?.[0]) useEditor.getState().select(ids[0]);
}

/**
 * What a person can do to the steps of the open guide. Each is one undoable change, unless it says
 * otherwise; it asks what it needs and tells its own failure.
 */
export const editorActions = {
  async addStep(at: InsertionPoint, content = false): Promise<void> {
    awaitField();
    const step = await mutate(content ? 'Add content block' : 'Add step', async (guideId) => {
      const made = await api.steps.create(guideId, {
        after: afterOf(at),
        settings: content ? { contentBlock: true } : {},
      });
      await place([made.id], at);
      return made;
    });
    focusSoon(step?.id);
  },

  /** The person picks the files. */
  addImagesFromFiles: (at: InsertionPoint) =>
    addImages(at, (guideId, after) => api.steps.addImageFiles(guideId, after)),

  async addImageBytes(images: Uint8Array[], at: InsertionPoint): Promise<void> {
    if (images.length > 0)
      await addImages(at, (guideId, after) => api.steps.addImages(guideId, images, after));
  },

  async paste(at: InsertionPoint): Promise<void> {
    const step = await mutate('Paste image', async (guideId) => {
      const made = await stayOpenFor(() => api.steps.addFromClipboard(guideId, afterOf(at)));
      if (made) await place([made.id], at);
      return made;
    });
    if (step) activateLast([step]);
    if (step === null) toast('No image on the clipboard');
  },

  async screenshot(at: InsertionPoint): Promise<void> {
    const step = await mutate('Add screenshot', async (guideId) => {
      const made = await api.capture.screenshotStep(guideId, afterOf(at));
      if (made) await place([made.id], at);
      return made;
    });
    if (step) activateLast([step]);
  },

  async insertShared(setId: string, at: InsertionPoint): Promise<void> {
    const added = await mutate('Insert reusable steps', async (guideId) => {
      const made = await api.shared.insert(setId, guideId, afterOf(at));
      await place(made, at);
      return made;
    });
    selectFirst(added);
  },

  /** Copies steps of another guide. Answers whether it did. */
  async importSteps(ids: string[], at: InsertionPoint): Promise<boolean> {
    const added = await mutate('Import steps', async (guideId) => {
      const made = await api.steps.importSteps(ids, guideId, afterOf(at));
      await place(made, at);
      return made;
    });
    if (added) toast(`Imported ${countOf(added)}`);
    return added !== undefined;
  },

  async makeReusable(ids = targets()): Promise<void> {
    const chosen = ids.map(stepById).filter((step) => step && !step.settings.sharedFrom);
    if (!chosen[0]) {
      toast('Choose steps that aren’t already reusable', 'error');
      return;
    }
    const name = await prompt({
      title: 'Make reusable',
      label: 'Name these steps',
      initial: chosen[0].title || 'Reusable steps',
      confirmText: 'Make reusable',
    });
    if (!name) return;
    const set = await mutate(
      'Make steps reusable',
      (guideId) =>
        api.shared.create(
          guideId,
          chosen.map((step) => step!.id),
          name,
        ),
      // The steps themselves are now in the set: undoing leaves their copy here as ordinary steps.
      {
        text: true,
        undoTo: (state, { id }) =>
          state.settings.sharedFrom?.guideId === id
            ? { ...state, settings: { ...state.settings, sharedFrom: null } }
            : state,
      },
    );
    if (set) toast(`“${set.title}” is reusable. Add it to other guides with + → Reusable steps.`);
  },

  async unlinkShared(insertId: string): Promise<void> {
    const unlink = async (guideId: string) => {
      await api.shared.unlink(guideId, insertId);
      return true;
    };
    const done = await mutate('Unlink reusable steps', unlink, { text: true });
    if (done) toast('These steps are now part of this guide only.');
  },

  async removeShared(insertId: string): Promise<void> {
    const removed = await mutate('Remove reusable steps', (guideId) => api.shared.remove(guideId, insertId));
    if (removed) toast(trashed(removed));
  },

  async duplicate(ids = targets()): Promise<void> {
    const copies = await mutate(`Duplicate ${countOf(ids)}`, () => api.steps.duplicate(ids));
    selectFirst(copies);
  },

  async trash(chosen = targets()): Promise<void> {
    const ids = deletable(chosen);
    if (ids.length === 0) return;
    const done = await mutate(`Delete ${countOf(ids)}`, async () => {
      await api.steps.trash(ids);
      return true;
    });
    if (!done) return;
    useEditor.getState().setSelected([]);
    toast(trashed(ids));
  },

  async rearrange(action: RearrangeAction, ids = targets()): Promise<void> {
    if (ids.length === 0) return;
    await mutate(REARRANGE_LABELS[action], () => api.steps.rearrange(ids, action));
  },

  async move(ids: string[], target: MoveTarget): Promise<void> {
    await mutate(`Move ${countOf(ids)}`, () => api.steps.move(ids, target));
  },

  async setStatus(status: StepStatus, ids = targets()): Promise<void> {
    await mutate('Change status', () => api.steps.updateMany(ids, { status }));
  },

  async toggleSkip(chosen = targets()): Promise<void> {
    const ids = changeable(chosen);
    if (ids.length === 0) return;
    const skipped = !ids.every((id) => stepById(id)?.skipped);
    await mutate(skipped ? 'Skip in export' : 'Include in export', () =>
      api.steps.updateMany(ids, { skipped }),
    );
  },

  async toggleSetting(id: string, key: 'contentBlock' | 'forceNewPage'): Promise<void> {
    const step = stepById(id);
    if (!step) return;
    await mutate(key === 'contentBlock' ? 'Toggle content block' : 'Toggle page break', () =>
      writeSettings(step, (settings) => ({ [key]: !settings[key] })),
    );
  },

  async addBranch(id: string): Promise<void> {
    const branch: Branch = { id: crypto.randomUUID(), label: '', target: 'end' };
    const step = stepById(id);
    if (!step) return;
    awaitField();
    await mutate('Add choice', () =>
      writeSettings(step, ({ branches }) => ({ branches: [...branches, branch] })),
    );
    focusField('data-branch', branch.id);
  },

  /** Takes a function from the stored choices to the new ones. Rejects when it fails, so that fields offer their text again. */
  setBranches(step: StepRef, change: (branches: Branch[]) => Branch[]): Promise<void> {
    const shown = stepById(step.id)?.settings.branches ?? [];
    const label = change(shown).length > 0 ? 'Change choice' : 'Remove choice';
    return saveSettings(step, ({ branches }) => ({ branches: change(branches) }), label);
  },

  async addCallout(id: string, type: BlockType): Promise<void> {
    const callout: Callout = {
      id: crypto.randomUUID(),
      type,
      position: 'after-description',
      title: '',
      description: '',
    };
    const step = stepById(id);
    if (!step) return;
    awaitField();
    await mutate('Add callout', () =>
      writeSettings(step, ({ textBlocks }) => ({ textBlocks: [...textBlocks, callout] })),
    );
    focusField('data-callout', callout.id);
  },

  /**
   * Takes a function from the stored callouts to the new ones. Without a label it makes no undo entry: that
   * is for typed text. Rejects when it fails, so that fields offer their text again.
   */
  updateCallouts(step: StepRef, change: (callouts: Callout[]) => Callout[], label?: string): Promise<void> {
    return saveSettings(step, ({ textBlocks }) => ({ textBlocks: change(textBlocks) }), label);
  },

  setAltText: (step: StepRef, altText: string): Promise<void> =>
    saveSettings(step, () => ({ altText }), 'Alt text'),

  async replaceImage(id: string, source: ReplaceSource): Promise<void> {
    const replace = () => api.steps.replaceImage(id, source);
    // Files and screenshots wait for the person, who may close the window instead.
    await mutate('Replace image', () => (source === 'clipboard' ? stayOpenFor(replace) : replace()));
  },

  async scan(ids: string[], everyKind = false): Promise<void> {
    const pictured = ids.filter((id) => stepById(id)?.imagePath).length;
    if (pictured === 0) {
      toast('No screenshots to scan');
      return;
    }
    toast(`Scanning ${plural(pictured, 'screenshot')} for sensitive info…`);
    const { guideId, reload } = useEditor.getState();
    const scan = () => api.steps.scan(ids, everyKind);
    const found = await attempt(() => addBlurs('Blur sensitive info', guideId!, ids, 'automatic', scan));
    await reload();
    if (found) toast(found.blurred ? `Blurred ${plural(found.blurred, 'area')}` : 'No sensitive info found');
  },

  async clearBlurs(ids: string[]): Promise<void> {
    const removed = await mutate('Remove blurs', () => api.steps.clearBlurs(ids));
    if (removed !== undefined) toast(removed ? `Removed ${plural(removed, 'blur')}` : 'No blurs to remove');
  },

  async removeImage(id: string): Promise<void> {
    await mutate('Remove image', () => api.steps.removeImage(id));
  },

  async restoreOriginalImage(id: string): Promise<void> {
    await mutate('Restore original image', () => api.steps.restoreOriginalImage(id));
  },

  /** Deletes steps of the trash for good, after asking. Rejects when it fails. */
  async purge(ids: string[]): Promise<void> {
    const sure = await confirm({
      title: 'Delete steps forever',
      message: `Permanently delete ${countOf(ids)}? This can't be undone.`,
      confirmText: 'Delete forever',
      danger: true,
    });
    if (!sure) return;
    await api.steps.purge(ids);
    await useEditor.getState().reload();
  },

  async restore(ids: string[]): Promise<void> {
    await mutate(`Restore ${countOf(ids)}`, () => api.steps.restore(ids));
  },
};
