import { useEffect } from 'react';
import { stayOpen } from '@/lib/stayOpen';

/** The page itself makes exports, so it can't be left before they are done or cancelled. */
export function useStayOpen(exporting: boolean): void {
  useEffect(() => (exporting ? stayOpen() : undefined), [exporting]);
}
