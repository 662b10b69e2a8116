import type { ReplaceScope } from '@shared/replace';
import { create } from 'zustand';

export interface ReplaceScopeOption {
  label: string;
  scope: ReplaceScope;
}

export const useReplace = create<{ scopes: ReplaceScopeOption[] | null }>(() => ({ scopes: null }));

export const someGuides = (label: string, ids: string[]): ReplaceScopeOption => ({
  label,
  scope: { kind: 'guides', ids },
});

/** Opens find and replace on the first of these scopes. "All guides" is always offered, last. */
export function openReplace(narrower: ReplaceScopeOption[] = []): void {
  useReplace.setState({ scopes: [...narrower, { label: 'All guides', scope: { kind: 'all' } }] });
}

export const closeReplace = () => useReplace.setState({ scopes: null });
