import { instanceLabel, NINJA_REDIRECT_URI } from '@shared/publish/ninjaone';
import { Copy } from 'lucide-react';
import { IconButton } from '@/components/ui/IconButton';
import { WebLink } from '@/components/ui/TextLink';
import { copyText } from './copyText';

/** How to make the client app in NinjaOne. */
export function Instructions({ host, signin }: { host: string; signin: boolean }) {
  return (
    <div className="pick-box ninja-instructions">
      <div className="pick-bar">
        <span className="settings-row-title">In NinjaOne ({instanceLabel(host)}):</span>
        <WebLink href={host}>Open NinjaOne</WebLink>
      </div>
      <ol>
        <li>
          Go to <b>Administration → Apps → API</b>, open <b>Client App IDs</b> and click <b>Add client app</b>
          .
        </li>
        {signin ? (
          <li>
            Application platform: <b>Web</b>. Name: Dovra. Redirect URL:{' '}
            <span className="ninja-redirect">
              <code>{NINJA_REDIRECT_URI}</code>
              <IconButton
                label="Copy redirect URL"
                onClick={() => copyText(NINJA_REDIRECT_URI, 'Redirect URL copied')}
              >
                <Copy />
              </IconButton>
            </span>
          </li>
        ) : (
          <li>
            Application platform: <b>API Services (machine-to-machine)</b>. Name: Dovra.
          </li>
        )}
        <li>
          Scopes: <b>Monitoring</b> and <b>Management</b>. Allowed grant types:{' '}
          {signin ? (
            <>
              <b>Authorization code</b> and <b>Refresh token</b>
            </>
          ) : (
            <b>Client credentials</b>
          )}
          .
        </li>
        <li>
          {signin
            ? 'Save, copy the Client ID (and secret, if shown) below, then sign in. Your browser opens NinjaOne; publishing then happens as you.'
            : 'Save, then copy the Client ID and Client secret into the boxes below.'}
        </li>
      </ol>
    </div>
  );
}
