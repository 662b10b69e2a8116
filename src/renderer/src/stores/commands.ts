import { useEffect } from 'react';
import { create } from 'zustand';

export interface PaletteCommand {
  id: string;
  /** The heading it stands under. */
  group: string;
  title: string;
  /** Further words to find it by. */
  keywords?: string;
  /** A shortcut to show. */
  hint?: string;
  run: () => unknown;
}

/** Asked each time the palette opens, so its answer is always about that moment. */
type CommandSource = () => readonly PaletteCommand[];

interface CommandStore {
  sources: ReadonlyMap<string, CommandSource>;
  /** Whether the palette is shown. */
  open: boolean;
  setOpen(open: boolean): void;
  /** Answers the function that takes this source away again. */
  register(key: string, source: CommandSource): () => void;
}

export const useCommands = create<CommandStore>((set, get) => ({
  sources: new Map(),
  open: false,
  setOpen: (open) => set({ open }),
  register: (key, source) => {
    set({ sources: new Map(get().sources).set(key, source) });
    return () => {
      // A newer view may have registered under the same key meanwhile.
      if (get().sources.get(key) !== source) return;
      const sources = new Map(get().sources);
      sources.delete(key);
      set({ sources });
    };
  },
}));

/** Registers a view's commands while it is shown. `source` must stay the same function between drawings. */
export function useRegisterCommands(key: string, source: CommandSource): void {
  useEffect(() => useCommands.getState().register(key, source), [key, source]);
}

export function allCommands(): PaletteCommand[] {
  return [...useCommands.getState().sources.values()].flatMap((source) => source());
}
