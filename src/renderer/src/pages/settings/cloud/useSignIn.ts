import type { CloudAccount } from '@shared/cloud';
import { useState } from 'react';
import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { errorMessage } from '@/lib/errorMessage';

/** The sign-in through the browser. A cancelled one ends without a message. */
export function useSignIn(onConnected: (account: CloudAccount) => void) {
  const [signingIn, setSigningIn] = useState(false);

  async function signIn(): Promise<void> {
    setSigningIn(true);
    try {
      onConnected(await api.cloud.signIn());
    } catch (error) {
      const message = errorMessage(error);
      if (!/cancelled/i.test(message)) toast(message, 'error');
    }
    setSigningIn(false);
  }

  return { signingIn, signIn, cancel: () => attempt(() => api.cloud.cancelSignIn()) };
}
