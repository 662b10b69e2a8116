import type { DocumentTemplate } from '@shared/export/template';
import { confirm, prompt, toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { importDesign, shareDesign } from '../designFiles';
import { type DesignStore, findDesign } from './designStore';

const UNSAVED = 'Your changes to this design haven’t been saved.';

export type DesignActions = ReturnType<typeof designActions>;

/** What the studio does with whole designs: these ask the person or reach the core. */
export function designActions(store: DesignStore, onClose: (id: string | null) => void) {
  const now = store.getState;
  const reload = () => attempt(async () => store.setState({ designs: await api.designs.list() }));
  const mayDiscard = async (title: string, confirmText: string) =>
    !now().dirty || (await confirm({ title, message: UNSAVED, confirmText, danger: true })) !== null;

  async function storeWork(identity: Partial<DocumentTemplate> = {}): Promise<DocumentTemplate | undefined> {
    const sent = now().work;
    const stored = await attempt(() => api.designs.save({ ...sent, ...identity }));
    if (!stored) return;
    await reload();
    const { work } = now();
    if (work === sent) now().adopt(stored);
    // What was typed while the core saved stays, as an unsaved change of the stored design.
    else if (work.id === sent.id) store.setState({ work: { ...work, ...identity, id: stored.id } });
    toast(`Saved “${stored.name}”`);
    return stored;
  }

  async function saveAs() {
    const { work } = now();
    const initial = `${work.name} ${work.builtIn ? '(custom)' : 'copy'}`;
    const name = await prompt({ title: 'Save design', label: 'Design name', initial, confirmText: 'Save' });
    return name ? storeWork({ id: '', name, builtIn: false }) : undefined;
  }

  const save = () => (now().work.builtIn ? saveAs() : storeWork());
  const mayClose = () => mayDiscard('Close the designer?', 'Close without saving');

  return {
    save,
    saveAs,
    mayClose,

    async choose(id: string) {
      const design = now().designs.find((listed) => listed.id === id);
      if (design && (await mayDiscard('Discard changes?', 'Discard'))) now().open(design);
    },

    async rename() {
      const initial = now().work.name;
      const name = await prompt({
        title: 'Rename design',
        label: 'Design name',
        initial,
        confirmText: 'Rename',
      });
      if (name) now().set({ name });
    },

    async remove() {
      const { id, name } = now().work;
      const message = 'Guides using it will use the Modern design instead.';
      if (!(await confirm({ title: `Delete “${name}”?`, message, confirmText: 'Delete', danger: true })))
        return;
      await attempt(() => api.designs.delete(id));
      await reload();
      now().replace(now().designs[0]!);
    },

    async importFile(file: Blob) {
      const added = await importDesign(file);
      if (!added) return;
      await reload();
      now().replace(added);
    },

    /** Not `savedId`: undo can go back to the design before an import. */
    exportFile: () => shareDesign(now().work.id),

    async close(use: boolean) {
      if (use && now().dirty) {
        const stored = await save();
        if (stored) onClose(stored.id);
      } else if (await mayClose()) {
        onClose(use ? now().savedId : null);
      }
    },
  };
}

/** After a failure the built-in designs stay listed, without a message. */
export async function loadDesigns(store: DesignStore, templateId: string): Promise<void> {
  const designs = await api.designs.list().catch(() => null);
  if (!designs) return;
  store.setState({ designs });
  const design = findDesign(designs, templateId);
  const { dirty, work, savedId } = store.getState();
  // Before the list is there, a built-in design can be changed and another one be chosen.
  const isUsed = savedId !== templateId || (dirty && work.id === design.id);
  if (!isUsed) store.getState().open(design);
}
