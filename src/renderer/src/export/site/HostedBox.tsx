import { CLOUD_SITE_DOMAIN, type CloudSite, cloudSiteName } from '@shared/cloud';
import { Globe, Lock } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { Field } from '@/components/ui/Field';
import { inputClass } from '@/components/ui/inputClass';
import { Notice } from '@/components/ui/Notice';
import { Select } from '@/components/ui/Select';
import { Spinner } from '@/components/ui/Spinner';
import { WebLink } from '@/components/ui/TextLink';
import { goTo, routes } from '@/lib/routes';
import { useSignIn } from '@/pages/settings/cloud/useSignIn';
import { withoutScheme } from '@/pages/settings/cloud/website';
import type { HostedAccount } from './useHostedAccount';

interface HostedBoxProps {
  hosted: HostedAccount;
  /** Closes the dialog. */
  onLeave: () => void;
}

export function HostedBox({ hosted, onLeave }: HostedBoxProps) {
  const { cloud, chosen, site } = hosted;
  return (
    <fieldset aria-label="Dovra Cloud help center" className="site-hosted">
      {!cloud && <Spinner />}
      {cloud?.connected === false && <SignInPrompt hosted={hosted} onLeave={onLeave} />}
      {cloud?.error && (
        <Notice tone="error" role="alert">
          {cloud.error}
        </Notice>
      )}
      {cloud?.account && (
        <>
          <Field label="Help center">
            {(control) => (
              <Select {...control} value={chosen} onChange={({ target }) => hosted.setChosen(target.value)}>
                {cloud.account?.sites.map((each) => (
                  <option key={each.name} value={each.name}>
                    {withoutScheme(each.url) +
                      (each.private ? ' · private' : '') +
                      (each.live ? '' : ' (empty)')}
                  </option>
                ))}
                <option value="">Create a new help center…</option>
              </Select>
            )}
          </Field>
          {site ? <Readers site={site} /> : <NewAddress name={hosted.newName} onChange={hosted.setNewName} />}
        </>
      )}
    </fieldset>
  );
}

function SignInPrompt({ hosted, onLeave }: HostedBoxProps) {
  const { signingIn, signIn, cancel } = useSignIn(hosted.reload);
  if (signingIn)
    return (
      <div className="site-line">
        <span role="status" className="site-line">
          <Spinner /> Waiting for you in the browser…
        </span>
        <Button onClick={cancel}>Cancel</Button>
      </div>
    );
  const openSettings = () => {
    onLeave();
    goTo(routes.settings('integrations'));
  };
  return (
    <>
      <p>Sign in with your Dovra account to publish. It opens your browser and takes a minute.</p>
      <div className="site-line">
        <Button variant="primary" onClick={signIn}>
          Sign in with Dovra
        </Button>
        <Button onClick={openSettings}>Use a token</Button>
      </div>
    </>
  );
}

function Readers({ site }: { site: CloudSite }) {
  const [Icon, kind, meaning] = site.private
    ? [Lock, 'Private.', 'Only people you allow can read it.']
    : [Globe, 'Public.', 'Anyone with the address can read it, and search engines can find it.'];
  return (
    <div className="site-line site-note">
      <Icon aria-hidden="true" size={14} />
      <p>
        <strong>{kind}</strong> {meaning}{' '}
        {site.manage && <WebLink href={site.manage}>Change who can view</WebLink>}
      </p>
    </div>
  );
}

function NewAddress({ name, onChange }: { name: string; onChange: (name: string) => void }) {
  const refused = name.trim() !== '' && !cloudSiteName(name);
  return (
    <>
      <Field
        label="Address"
        hint="A new help center is private: only you and your team can open it, until you make it public from your account."
      >
        {(control) => (
          <div className="site-line">
            <input
              {...control}
              type="text"
              className={inputClass}
              aria-label="New help center name"
              aria-invalid={refused || undefined}
              placeholder="your-company"
              spellCheck={false}
              value={name}
              onChange={({ target }) => onChange(target.value.toLowerCase())}
            />
            <span className="site-domain">.{CLOUD_SITE_DOMAIN}</span>
          </div>
        )}
      </Field>
      {refused && (
        <p role="alert" className="field-error">
          Use 3 to 40 letters, numbers and single hyphens.
        </p>
      )}
    </>
  );
}
