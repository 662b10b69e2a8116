import type { DocumentTemplate } from '@shared/export/template';
import { Pencil, Plus, Share2, Trash2 } from 'lucide-react';
import { confirm } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { DesignSwatch } from '@/designer/DesignSwatch';
import { importDesign, shareDesign } from '@/designer/designFiles';
import { ImportDesignButton } from '@/designer/ImportDesignButton';
import { Card } from '../layout';

interface OwnDesignsProps {
  designs: DocumentTemplate[];
  defaultId: string;
  /** Opens the studio on a design. */
  onOpen: (id: string) => void;
  onImported: () => void;
  onDelete: (id: string) => void;
}

export function OwnDesigns({ designs, defaultId, onOpen, onImported, onDelete }: OwnDesignsProps) {
  const importFile = async (file: File) => {
    if (await importDesign(file)) onImported();
  };
  const askDelete = async ({ id, name }: DocumentTemplate) => {
    const message =
      'Guides that used it will use the default design instead. Shared copies of the file keep working.';
    if (await confirm({ title: `Delete “${name}”?`, message, confirmText: 'Delete', danger: true }))
      onDelete(id);
  };
  const controls = (
    <div className="settings-row-controls">
      <ImportDesignButton onPick={importFile} />
      <Button onClick={() => onOpen(defaultId)}>
        <Plus aria-hidden="true" /> New design
      </Button>
    </div>
  );

  return (
    <Card
      title="Your designs"
      description="Cover pages, logos, borders, headers and footers, fonts and SOP sections, made in the document designer."
      aside={controls}
    >
      {designs.length === 0 ? (
        <p className="documents-empty">
          No designs of your own yet. Open the designer, change a built-in design, and save it under your own
          name.
        </p>
      ) : (
        <ul aria-label="Your designs" className="documents-list">
          {designs.map((design) => (
            <li key={design.id}>
              <DesignSwatch design={design} />
              <span className="documents-text">
                {design.name} <small>{describe(design, design.id === defaultId)}</small>
              </span>
              <IconButton label={`Edit ${design.name}`} onClick={() => onOpen(design.id)}>
                <Pencil />
              </IconButton>
              <IconButton label={`Share ${design.name} as a file`} onClick={() => shareDesign(design.id)}>
                <Share2 />
              </IconButton>
              <IconButton label={`Delete ${design.name}`} onClick={() => askDelete(design)}>
                <Trash2 />
              </IconButton>
            </li>
          ))}
        </ul>
      )}
    </Card>
  );
}

function describe({ page, cover }: DocumentTemplate, isDefault: boolean): string {
  const covered = cover.enabled ? `cover with ${cover.elements.length} elements` : 'no cover';
  return `${page.size} ${page.orientation} · ${covered}${isDefault ? ' · default' : ''}`;
}
