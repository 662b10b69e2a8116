import type { CoverElement, DocumentTemplate } from '@shared/export/template';
import { BUILT_IN_TEMPLATES } from '@shared/export/template/builtInTemplates';
import { createStore, type StoreApi } from 'zustand';
import { freshElementId, patchElement } from '../canvas/elements';
import { moveItem } from '../moveItem';

/** Changes that follow each other this closely are one undo entry. */
const RUN_MS = 600;
const MAX_UNDO = 100;

export type Direction = 'front' | 'up' | 'down' | 'back';

export interface DesignState {
  /** The built-in designs, then the person's own. */
  designs: readonly DocumentTemplate[];
  /** The design under edit. Never changed in place, so undo entries share its pictures. */
  work: DocumentTemplate;
  /** The design last chosen or stored. */
  savedId: string;
  dirty: boolean;
  undo: DocumentTemplate[];
  redo: DocumentTemplate[];
  selected: string | null;
  view: 'design' | 'preview';

  /** Goes on with a copy of a stored design. The histories stay. */
  adopt(design: DocumentTemplate): void;
  /** Goes on with a copy of another stored design. Undo brings back the one before. */
  replace(design: DocumentTemplate): void;
  /** Starts afresh with a copy of a stored design. */
  open(design: DocumentTemplate): void;
  set(patch: Partial<DocumentTemplate>): void;
  setCover(patch: Partial<DocumentTemplate['cover']>): void;
  doUndo(): void;
  doRedo(): void;

  select(id: string | null): void;
  setView(view: DesignState['view']): void;
  /** A drag under way: nothing is recorded until `commitElements`. */
  dragElements(elements: CoverElement[]): void;
  commitElements(elements: CoverElement[]): void;
  add(element: CoverElement): void;
  updateElement(id: string, patch: Partial<CoverElement>): void;
  removeElement(): void;
  duplicate(): void;
  reorder(dir: Direction): void;
}

export type DesignStore = StoreApi<DesignState>;

/** An unknown id means the first of the list, Modern. */
export function findDesign(designs: readonly DocumentTemplate[], id: string): DocumentTemplate {
  return designs.find((design) => design.id === id) ?? designs[0]!;
}

/** None too when undo has taken the selected element away. */
export function selectedElement({ work, selected }: DesignState): CoverElement | undefined {
  return work.cover.elements.find(({ id }) => id === selected);
}

/** The design under edit with its undo history. */
export function createDesignStore(templateId: string): DesignStore {
  let lastPush = 0;
  let dragStart: DocumentTemplate | null = null;

  return createStore<DesignState>((put, get) => {
    const elements = () => get().work.cover.elements;
    const setElements = (elements: CoverElement[]) => get().setCover({ elements });
    const withElements = (elements: CoverElement[]) => {
      const { work } = get();
      return { ...work, cover: { ...work.cover, elements } };
    };

    /** Without `before`, the change joins the newest undo entry. */
    function record(work: DocumentTemplate, before: DocumentTemplate | null) {
      const { undo } = get();
      lastPush = Date.now();
      put({ work, dirty: true, undo: before ? [...undo, before].slice(-MAX_UNDO) : undo, redo: [] });
    }

    function travel(from: 'undo' | 'redo', to: 'undo' | 'redo') {
      const now = get();
      const work = now[from].at(-1);
      if (!work || dragStart) return;
      lastPush = 0;
      put({ work, dirty: true, [from]: now[from].slice(0, -1), [to]: [...now[to], now.work] });
    }

    return {
      designs: BUILT_IN_TEMPLATES,
      work: structuredClone(findDesign(BUILT_IN_TEMPLATES, templateId)),
      savedId: templateId,
      dirty: false,
      undo: [],
      redo: [],
      selected: null,
      view: 'design',

      adopt: (design) => put({ work: structuredClone(design), savedId: design.id, dirty: false }),
      replace(design) {
        record(get().work, get().work);
        lastPush = 0;
        get().adopt(design);
      },
      open(design) {
        lastPush = 0;
        dragStart = null;
        get().adopt(design);
        put({ undo: [], redo: [], selected: null });
      },
      set(patch) {
        const { work } = get();
        record({ ...work, ...patch }, Date.now() - lastPush > RUN_MS ? work : null);
      },
      setCover: (patch) => get().set({ cover: { ...get().work.cover, ...patch } }),
      doUndo: () => travel('undo', 'redo'),
      doRedo: () => travel('redo', 'undo'),

      select: (selected) => put({ selected }),
      setView: (view) => put({ view }),
      dragElements(list) {
        dragStart ??= get().work;
        put({ work: withElements(list), dirty: true });
      },
      commitElements(list) {
        record(withElements(list), dragStart ?? get().work);
        dragStart = null;
      },
      add(element) {
        setElements([...elements(), element]);
        put({ selected: element.id, view: 'design' });
      },
      updateElement: (id, patch) => setElements(patchElement(elements(), id, patch)),
      removeElement() {
        const { selected } = get();
        put({ selected: null });
        setElements(elements().filter(({ id }) => id !== selected));
      },
      duplicate() {
        const source = selectedElement(get());
        if (source)
          get().add({ ...structuredClone(source), id: freshElementId(), x: source.x + 2, y: source.y + 2 });
      },
      reorder(dir) {
        const list = elements();
        const from = list.findIndex(({ id }) => id === get().selected);
        if (from < 0) return;
        const top = list.length - 1;
        const to = { front: top, up: Math.min(top, from + 1), down: Math.max(0, from - 1), back: 0 }[dir];
        setElements(moveItem(list, from, to));
      },
    };
  });
}
