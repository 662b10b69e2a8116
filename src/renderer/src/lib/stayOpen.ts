import { toast } from '@/components/dialogs';

let running = 0;

/** Keeps the window from closing until the returned function is called: this work would end with the page. */
export function stayOpen(): () => void {
  running++;
  return () => void running--;
}

/** The same for as long as the work takes. */
export async function stayOpenFor<T>(work: () => Promise<T>): Promise<T> {
  const end = stayOpen();
  try {
    return await work();
  } finally {
    end();
  }
}

export function guardRunningWork(): void {
  window.addEventListener('beforeunload', (event) => {
    if (running === 0) return;
    event.preventDefault();
    toast('This is still running. Wait, or cancel it first.');
  });
}
