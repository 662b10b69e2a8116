import type { GuideVersion, GuideVersionDetail } from '@shared/records';
import { useEffect, useState } from 'react';
import { confirm, prompt, toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { useEditor } from '../store';
import { when } from './when';

/** The versions of a guide, the selected one, and what can be done with them. */
export function useVersions(guideId: string) {
  const [list, setList] = useState<GuideVersion[] | null>(null);
  const [selectedId, select] = useState<string | null>(null);
  const [loaded, setLoaded] = useState<GuideVersionDetail | null>(null);
  const reload = () => attempt(async () => setList(await api.versions.list(guideId)));

  useEffect(() => {
    void attempt(async () => {
      const versions = await api.versions.list(guideId);
      setList(versions);
      select(versions[0]?.id ?? null);
    });
  }, [guideId]);

  useEffect(() => {
    if (!selectedId) return;
    let current = true;
    void attempt(async () => {
      const detail = await api.versions.get(selectedId);
      if (current) setLoaded(detail);
    });
    return () => {
      current = false;
    };
  }, [selectedId]);

  async function save(): Promise<void> {
    const label = await prompt({ title: 'Save version', label: 'Name this version', initial: 'Reviewed' });
    const version = label && (await attempt(() => api.versions.create(guideId, label)));
    if (!version) return;
    select(version.id);
    await reload();
    toast('Version saved');
  }

  async function restore({ id, createdAt }: GuideVersion): Promise<void> {
    const message = `The guide goes back to how it was on ${when(createdAt)}. The current state is saved as a version first, so you can switch back.`;
    if (!(await confirm({ title: 'Restore this version?', message, confirmText: 'Restore' }))) return;
    const restored = await attempt(() => api.versions.restore(id).then(() => true));
    // Undo would take back changes from long before. The way back is the version that the restore has saved.
    if (restored) useEditor.setState({ undoStack: [], redoStack: [] });
    await Promise.all([attempt(useEditor.getState().reload), reload()]);
    if (restored) toast('Version restored');
  }

  async function rename({ id }: GuideVersion): Promise<void> {
    // The list has the name that an earlier renaming gave it.
    const initial = list?.find((version) => version.id === id)?.label ?? '';
    const label = await prompt({ title: 'Name version', label: 'Name', initial });
    if (!label) return;
    await attempt(() => api.versions.rename(id, label));
    await reload();
  }

  async function remove({ id }: GuideVersion): Promise<void> {
    const message = 'This saved version will be removed.';
    if (!(await confirm({ title: 'Delete version?', message, confirmText: 'Delete', danger: true }))) return;
    await attempt(() => api.versions.delete(id));
    select(null);
    await reload();
  }

  const detail = loaded?.id === selectedId ? loaded : null;
  return { list, selectedId, detail, select, save, restore, rename, remove };
}
