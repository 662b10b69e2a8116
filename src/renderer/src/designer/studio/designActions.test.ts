import type { DocumentTemplate } from '@shared/export/template';
import { BUILT_IN_TEMPLATES } from '@shared/export/template/builtInTemplates';
import { expect, test, vi } from 'vitest';
import { useDialogStore } from '@/components/dialogs';
import { designActions, loadDesigns } from './designActions';
import { createDesignStore } from './designStore';

const own = (id: string) => ({ ...BUILT_IN_TEMPLATES[0]!, id, name: id, builtIn: false });
const decline = () => useDialogStore.getState().dialog!.resolve(null);

async function changedStudio(id: string) {
  const designs = {
    list: async () => [...BUILT_IN_TEMPLATES, own('mine')],
    save: vi.fn(async (design: DocumentTemplate) => design),
    import: async () => own('imported'),
    saveFile: vi.fn(async () => null),
  };
  vi.stubGlobal('api', { designs });
  const store = createDesignStore(id);
  await loadDesigns(store, id);
  store.getState().set({ name: 'Changed' });
  const onClose = vi.fn();
  return { designs, onClose, now: store.getState, actions: designActions(store, onClose) };
}

test('undo after an import leads back to the newest change of the design before', async () => {
  const { designs, now, actions } = await changedStudio('mine');
  await actions.importFile(new Blob());
  expect(now()).toMatchObject({ work: { name: 'imported' }, dirty: false });
  now().doUndo();
  expect(now()).toMatchObject({ work: { name: 'Changed' }, dirty: true });
  await actions.exportFile();
  expect(designs.saveFile).toHaveBeenCalledWith('mine');
  now().doRedo();
  expect(now().work.name).toBe('imported');
});

test('declining any question keeps the studio open with its changes', async () => {
  const { now, actions, onClose } = await changedStudio('builtin-modern');
  for (const ask of [() => actions.close(true), () => actions.close(false), () => actions.choose('mine')]) {
    const asked = ask();
    decline();
    await asked;
  }
  expect(onClose).not.toHaveBeenCalled();
  expect(now()).toMatchObject({ work: { name: 'Changed' }, dirty: true });
});

test('a failed save keeps the studio open', async () => {
  const { designs, now, actions, onClose } = await changedStudio('mine');
  designs.save.mockRejectedValueOnce(new Error('Too large'));
  await actions.close(true);
  expect([onClose.mock.calls, now().dirty]).toEqual([[], true]);
  await actions.close(true);
  expect([onClose.mock.calls, now().dirty]).toEqual([[['mine']], false]);
});

test('a change made while the core saves is kept as unsaved', async () => {
  const { now, actions } = await changedStudio('mine');
  const saving = actions.save();
  now().set({ name: 'Changed again' });
  await saving;
  expect(now()).toMatchObject({ work: { id: 'mine', name: 'Changed again' }, dirty: true });
});

test('what is changed or chosen before the designs are listed stays', async () => {
  vi.stubGlobal('api', { designs: { list: async () => [...BUILT_IN_TEMPLATES, own('mine')] } });
  const store = createDesignStore('builtin-modern');
  const changed = loadDesigns(store, 'builtin-modern');
  store.getState().set({ name: 'Changed' });
  await changed;
  expect(store.getState()).toMatchObject({ work: { name: 'Changed' }, dirty: true });

  const chosen = loadDesigns(store, 'builtin-modern');
  store.getState().open(BUILT_IN_TEMPLATES[1]!);
  await chosen;
  expect(store.getState().work.id).toBe(BUILT_IN_TEMPLATES[1]!.id);
});
