import { useState } from 'react';
import { ReplacedView, type Replacement } from './ReplacedView';
import { SearchView } from './SearchView';
import type { ReplaceScopeOption } from './store';
import './replaceDialog.css';

export function ReplaceDialog({ scopes, onClose }: { scopes: ReplaceScopeOption[]; onClose: () => void }) {
  const [done, setDone] = useState<Replacement | null>(null);
  if (done) return <ReplacedView {...done} onClose={onClose} />;
  return <SearchView scopes={scopes} onReplaced={setDone} onClose={onClose} />;
}
