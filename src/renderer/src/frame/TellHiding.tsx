import { toast } from '@/components/dialogs';
import { useApiEvent } from '@/lib/useApiEvent';

/** Says why copying steps takes long while a text is being hidden. */
export function TellHiding() {
  useApiEvent('hiding-text', () => toast('This goes on once the text is hidden in all screenshots.'));
  return null;
}
