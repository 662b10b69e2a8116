import { toast } from '@/components/dialogs';
import { useWindowEvent } from '@/lib/useWindowEvent';

/** The page itself makes exports, so it can't be left before they are done or cancelled. */
export function useStayOpen(exporting: boolean): void {
  useWindowEvent('beforeunload', (event) => {
    if (!exporting) return;
    event.preventDefault();
    toast('This is still running. Wait, or cancel it first.');
  });
}
