import type { DocumentTemplate } from '@shared/export/template';
import { BUILT_IN_TEMPLATES, DEFAULT_TEMPLATE_ID } from '@shared/export/template/builtInTemplates';
import { useCallback, useEffect, useId, useState } from 'react';
import { DesignSwatch } from '@/designer/DesignSwatch';
import { DesignStudio } from '@/designer/lazyStudio';
import { attempt } from '@/lib/actions';
import { saveSettings } from '@/lib/saveSettings';
import { useSettings } from '@/stores/settings';
import { Card, NumberField, PageHeader, Row } from '../layout';
import { ToggleRow } from '../ToggleRow';
import { OwnDesigns } from './OwnDesigns';
import { PresetsCard } from './PresetsCard';
import '@/export/formatGrid.css';
import './documents.css';

const setDefault = (templateId: string) =>
  saveSettings({ export: { last: { pdf: { templateId }, docx: { templateId } } } });

export function DocumentSettings() {
  const { export: exporting, general } = useSettings(({ settings }) => settings);
  const [designs, setDesigns] = useState<readonly DocumentTemplate[]>(BUILT_IN_TEMPLATES);
  const [editing, setEditing] = useState<string | null>(null);
  const group = useId();
  const storedId = exporting.last.pdf.templateId;
  // The studio may have deleted it.
  const defaultId = designs.some(({ id }) => id === storedId) ? storedId : DEFAULT_TEMPLATE_ID;

  const reload = useCallback(() => void attempt(async () => setDesigns(await api.designs.list())), []);
  useEffect(reload, [reload]);

  const remove = async (id: string) => {
    await attempt(async () => {
      await api.designs.delete(id);
      if (id === storedId) setDefault(DEFAULT_TEMPLATE_ID);
    });
    reload();
  };

  return (
    <>
      <PageHeader
        title="Documents & export"
        description="How PDF and Word documents look by default, the designs you’ve made, and saved export settings."
      />
      <Card
        title="Default design"
        description="Used for PDF and Word unless a guide was last exported with another design (each guide remembers its own)."
        className="settings-card-bare"
      >
        <div role="radiogroup" aria-label="Default design" className="documents-grid">
          {designs.map((design) => (
            <label key={design.id} className="format-option documents-option">
              <input
                type="radio"
                name={group}
                checked={design.id === defaultId}
                readOnly
                onClick={() => setDefault(design.id)}
              />
              <DesignSwatch design={design} />
              <span className="documents-text">
                {design.name} <small>{design.builtIn ? 'Built in' : 'Your design'}</small>
              </span>
            </label>
          ))}
        </div>
      </Card>
      <OwnDesigns
        designs={designs.filter(({ builtIn }) => !builtIn)}
        defaultId={defaultId}
        onOpen={setEditing}
        onImported={reload}
        onDelete={remove}
      />
      <Card title="Approval">
        <ToggleRow
          title="Mark unapproved guides as DRAFT"
          description="PDF and Word exports of guides that are in draft, in review or changed since approval say DRAFT across each page (unless the design has its own watermark). Guides that don’t use approval aren’t marked."
          checked={exporting.draftWatermark}
          onChange={(draftWatermark) => saveSettings({ export: { draftWatermark } })}
        />
      </Card>
      <Card title="Previews">
        <Row
          title="Steps in export previews"
          description="How many steps the export dialog and the designer render. Fewer is faster."
        >
          <NumberField
            label="Steps in export previews"
            value={general.previewPdfSteps}
            min={1}
            max={50}
            onChange={(previewPdfSteps) => saveSettings({ general: { previewPdfSteps } })}
          />
        </Row>
      </Card>
      <PresetsCard presets={exporting.presets} />
      {editing && (
        <DesignStudio
          templateId={editing}
          closeLabel="Done"
          onClose={() => {
            setEditing(null);
            reload();
          }}
        />
      )}
    </>
  );
}
