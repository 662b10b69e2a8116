import { lazyNamed } from '@/lib/lazyNamed';
import { closeReplace, useReplace } from './store';

const ReplaceDialog = lazyNamed(() => import('./ReplaceDialog'), 'ReplaceDialog');

export function ReplaceHost() {
  const { scopes } = useReplace();
  return scopes && <ReplaceDialog scopes={scopes} onClose={closeReplace} />;
}
