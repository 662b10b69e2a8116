import type { Guide, Step } from '@shared/records';
import { Turns } from '@shared/turns';
import { create } from 'zustand';
import { errorMessage } from '@/lib/errorMessage';
import { recordReportError } from '@/lib/reportErrors';

/** What was typed into a field and is not yet confirmed as saved. */
export interface UnsavedEdit {
  entity: 'guide' | 'step';
  /** The guide's or the step's. */
  id: string;
  guideId: string;
  field: 'title' | 'description';
  value: string;
  /** The stored text that the edit was made on. */
  base: string;
  /** The field's name for the person: "Step title". */
  label: string;
  /** New for every edit. */
  token: string;
  /** Why it could not be saved. */
  error?: string;
  /** Left over from an earlier run. */
  recovered?: boolean;
}

type Entries = ReadonlyMap<string, UnsavedEdit>;

interface SaveRecovery {
  /** By `editKey`. */
  entries: Entries;
  /** Whether the drafts could not be written to disk. */
  storageError: boolean;
}

const STORAGE = 'dovra.unsaved-edits.v1';

export function editKey({ entity, id, field }: Pick<UnsavedEdit, 'entity' | 'id' | 'field'>): string {
  return `${entity}:${id}:${field}`;
}

export const useSaveRecovery = create<SaveRecovery>(() => ({ entries: read(), storageError: false }));

export function hasUnsavedEdits({ entries }: SaveRecovery, guideId: string): boolean {
  return [...entries.values()].some((edit) => edit.guideId === guideId);
}

/** The drafts of an earlier run, which wait for the person: the library may have changed since. */
function read(): Entries {
  const error = 'This edit was not confirmed saved before the app closed.';
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE) ?? '[]');
    const edits = Array.isArray(stored) ? stored.filter(isEdit) : [];
    return new Map(edits.map((edit) => [editKey(edit), { ...edit, error, recovered: true }]));
  } catch {
    return new Map();
  }
}

function isEdit(value: unknown): value is UnsavedEdit {
  const edit = (value ?? {}) as Record<string, unknown>;
  const texts = ['guideId', 'id', 'value', 'base', 'label', 'token'];
  return (
    (edit.entity === 'guide' || edit.entity === 'step') &&
    (edit.field === 'title' || edit.field === 'description') &&
    texts.every((name) => typeof edit[name] === 'string')
  );
}

function change(update: (entries: Map<string, UnsavedEdit>) => void): void {
  const entries = new Map(useSaveRecovery.getState().entries);
  update(entries);
  let storageError = false;
  try {
    localStorage.setItem(STORAGE, JSON.stringify([...entries.values()]));
  } catch {
    storageError = true;
  }
  useSaveRecovery.setState({ entries, storageError });
}

/**
 * Saves what was typed into a title or description. It stays a draft, also on disk, until the core has
 * confirmed it; fields show the draft of `editKey` as long as there is one.
 */
export function saveEdit(edit: Omit<UnsavedEdit, 'token' | 'error' | 'recovered'>): void {
  const entry = { ...edit, token: crypto.randomUUID() };
  change((entries) => entries.set(editKey(edit), entry));
  void write(entry, false);
}

/** Tries to save every edit that failed. Resolves when all attempts are over. */
export async function retryEdits(): Promise<void> {
  const failed = [...useSaveRecovery.getState().entries.values()].filter((edit) => edit.error !== undefined);
  await Promise.all(failed.map((edit) => write(edit, true)));
}

/**
 * Drops the drafts of an earlier run that did arrive: its page was gone before it heard so. To be called once,
 * when the core can be asked.
 */
export async function dropArrivedEdits(): Promise<void> {
  for (const [key, edit] of useSaveRecovery.getState().entries) {
    const record = edit.recovered && (await stored(edit));
    const current = useSaveRecovery.getState().entries.get(key) === edit;
    if (record && record[edit.field] === edit.value && current) discardEdit(key);
  }
}

export function discardEdit(key: string): void {
  change((entries) => entries.delete(key));
}

const views = new Set<() => Promise<void>>();

/** A saved draft stays until these views have reloaded, so that its field never shows the old text. */
export function reloadAfterEdits(reload: () => Promise<void>): void {
  views.add(reload);
}

const turns = new Turns();

/** Each field saves its edits in turn; an edit that a newer one replaced before its turn is left out. */
function write(edit: UnsavedEdit, retry: boolean): Promise<void> {
  const key = editKey(edit);
  const current = () => {
    const entry = useSaveRecovery.getState().entries.get(key);
    return entry?.token === edit.token ? entry : undefined;
  };
  return turns.run(key, async () => {
    if (!current()) return;
    try {
      if (retry) await assertUntouched(current() ?? edit);
      await store(edit);
    } catch (error) {
      recordReportError('Saving an edit', error);
      // Taken from the store: its base has moved when an older edit was saved meanwhile.
      const failed = current();
      if (failed) change((entries) => entries.set(key, { ...failed, error: errorMessage(error) }));
      return;
    }
    await Promise.allSettled([...views].map((reload) => reload()));
    change((entries) => {
      const newer = entries.get(key);
      if (newer?.token === edit.token) entries.delete(key);
      else if (newer) entries.set(key, { ...newer, base: edit.value });
    });
  });
}

async function store({ entity, id, field, value }: UnsavedEdit): Promise<void> {
  await api[entity === 'guide' ? 'guides' : 'steps'].update(id, { [field]: value });
}

async function stored({ entity, id, guideId }: UnsavedEdit): Promise<Guide | Step | null | undefined> {
  if (entity === 'guide') return api.guides.get(id);
  return (await api.steps.list(guideId)).find((step) => step.id === id);
}

/** An old draft must not replace what was written since. */
async function assertUntouched(edit: UnsavedEdit): Promise<void> {
  const record = await stored(edit);
  if (!record) {
    throw new Error(
      'The original guide or step is no longer available. Review and copy your draft before discarding it.',
    );
  }
  const text = record[edit.field];
  if (text !== edit.base && text !== edit.value) {
    throw new Error(
      'This field changed elsewhere. Review your draft before discarding it or applying it manually.',
    );
  }
}
