import { PUBLISH_TARGETS, type PublishStatus, type PublishTarget } from '@shared/publish';
import { LayoutGrid } from 'lucide-react';
import { useEffect, useState } from 'react';
import { IntegrationIcon } from '@/components/IntegrationIcon';
import { Button } from '@/components/ui/Button';
import { EmptyMessage } from '@/components/ui/EmptyMessage';
import { Spinner } from '@/components/ui/Spinner';
import { attempt } from '@/lib/actions';
import { useSettings } from '@/stores/settings';
import { CloudCard } from '../cloud/CloudCard';
import { Card, PageHeader } from '../layout';
import { Catalog } from './Catalog';
import { IntegrationCard } from './IntegrationCard';
import './integrations.css';

const TARGETS = PUBLISH_TARGETS.map(({ target }) => target);

export function IntegrationsSettingsPage() {
  const settings = useSettings(({ settings }) => settings.publish);
  const [status, setStatus] = useState<PublishStatus | null>(null);
  const [adding, setAdding] = useState<PublishTarget | null>(null);
  const [open, setOpen] = useState<PublishTarget | null>(null);
  const [catalog, setCatalog] = useState(false);

  const reload = () => void attempt(async () => setStatus(await api.publish.status()));
  useEffect(reload, [settings]);

  const connected = TARGETS.filter((target) => status?.secrets[target]);
  if (adding && connected.includes(adding)) setAdding(null);
  const shown = [...new Set(adding ? [...connected, adding] : connected)];
  const pick = (target: PublishTarget) => {
    setCatalog(false);
    if (!connected.includes(target)) setAdding(target);
    setOpen(target);
  };
  const browse = (
    <Button variant="primary" onClick={() => setCatalog(true)}>
      <LayoutGrid aria-hidden="true" />
      Browse integrations
    </Button>
  );

  return (
    <>
      <div className="integrations-header">
        <PageHeader
          title="Integrations"
          description="Publish guides straight to the tools your team already uses, and keep them up to date from Dovra."
        />
        {browse}
      </div>
      <CloudCard />
      {!status && <Spinner />}
      {status && shown.length === 0 && (
        <Card label="Your integrations" className="integrations-empty">
          <div className="integrations-logos">
            {TARGETS.map((target) => (
              <IntegrationIcon key={target} target={target} />
            ))}
          </div>
          <EmptyMessage title="No integrations connected yet" action={browse}>
            Connect NinjaOne, Notion, Confluence or WordPress, then publish any guide from the editor or the
            library, and update it in place later.
          </EmptyMessage>
        </Card>
      )}
      {status && shown.length > 0 && (
        <Card title="Your integrations" className="settings-card-bare">
          {shown.map((target) => (
            <IntegrationCard
              key={target}
              target={target}
              status={status}
              open={open === target}
              onToggle={() => setOpen(open === target ? null : target)}
              onChanged={reload}
              onCancel={adding === target ? () => setAdding(null) : undefined}
            />
          ))}
        </Card>
      )}
      {catalog && <Catalog connected={connected} onPick={pick} onClose={() => setCatalog(false)} />}
    </>
  );
}
