import { PUBLISH_TARGETS, type PublishTarget } from '@shared/publish';
import { Check, Plus } from 'lucide-react';
import { INTEGRATION_INFO, IntegrationIcon } from '@/components/IntegrationIcon';
import { Button } from '@/components/ui/Button';
import { Modal } from '@/components/ui/Modal';
import './catalog.css';

interface CatalogProps {
  connected: PublishTarget[];
  onPick: (target: PublishTarget) => void;
  onClose: () => void;
}

export function Catalog({ connected, onPick, onClose }: CatalogProps) {
  return (
    <Modal title="Browse integrations" width={680} onClose={onClose}>
      <p className="catalog-text">
        Connect once, then publish guides from the editor or the library. Pages and articles update in place
        when you publish again.
      </p>
      <ul aria-label="Integrations" className="catalog">
        {PUBLISH_TARGETS.map(({ target, label, description }) => (
          <li key={target}>
            <header>
              <IntegrationIcon target={target} size="lg" />
              <div>
                <h3>{label}</h3>
                <p className="catalog-text">{INTEGRATION_INFO[target].category}</p>
              </div>
            </header>
            <p className="catalog-text">{description}</p>
            {connected.includes(target) ? (
              <Button aria-label={`Manage ${label}`} onClick={() => onPick(target)}>
                <Check aria-hidden="true" className="integration-good" />
                Connected · Manage
              </Button>
            ) : (
              <Button variant="primary" aria-label={`Connect ${label}`} onClick={() => onPick(target)}>
                <Plus aria-hidden="true" />
                Connect
              </Button>
            )}
          </li>
        ))}
      </ul>
    </Modal>
  );
}
