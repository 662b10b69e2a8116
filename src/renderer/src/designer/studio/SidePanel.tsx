import type { TemplateBody, TemplatePage } from '@shared/export/template';
import type { RefObject } from 'react';
import { Notice } from '@/components/ui/Notice';
import { optionsOf } from '../controls';
import { BandsPanel } from '../panels/BandsPanel';
import { ElementPanel } from '../panels/ElementPanel';
import { InfoPanel } from '../panels/InfoPanel';
import { PagePanel } from '../panels/PagePanel';
import { SectionsPanel } from '../panels/SectionsPanel';
import { StepsPanel } from '../panels/StepsPanel';
import { TypePanel } from '../panels/TypePanel';
import { WatermarkPanel } from '../panels/WatermarkPanel';
import { type DesignState, selectedElement } from './designStore';
import type { GuideState } from './guideStore';
import '../panels/panels.css';

const LABELS = {
  cover: 'Cover',
  page: 'Page',
  watermark: 'Watermark',
  bands: 'Header & footer',
  type: 'Text & colors',
  steps: 'Steps',
  sections: 'Sections',
  info: 'Document info',
};
const TABS = optionsOf(LABELS);

export type StudioTab = keyof typeof LABELS;

interface PanelProps {
  tab: StudioTab;
  design: DesignState;
  info: GuideState;
  textRef: RefObject<HTMLTextAreaElement | null>;
}

interface SidePanelProps extends PanelProps {
  /** Whether the studio was opened for a guide. */
  withInfo: boolean;
  onTab: (tab: StudioTab) => void;
}

export function SidePanel({ withInfo, onTab, ...panel }: SidePanelProps) {
  const { tab, info } = panel;
  return (
    <div className="studio-side">
      <div role="tablist" aria-label="Design settings" className="studio-tabs">
        {TABS.filter(({ value }) => withInfo || value !== 'info').map(({ value, label }) => (
          <button
            key={value}
            type="button"
            role="tab"
            aria-selected={value === tab}
            disabled={value === 'info' && info.status === 'loading'}
            onClick={() => onTab(value)}
          >
            {label}
          </button>
        ))}
      </div>
      <div key={tab} role="tabpanel" aria-label={LABELS[tab]} className="studio-panel">
        <Panel {...panel} />
      </div>
    </div>
  );
}

function Panel({ tab, design, info, textRef }: PanelProps) {
  const { work, set } = design;
  const setPage = (patch: Partial<TemplatePage>) => set({ page: { ...work.page, ...patch } });
  const setBody = (patch: Partial<TemplateBody>) => set({ body: { ...work.body, ...patch } });
  switch (tab) {
    case 'cover': {
      const element = selectedElement(design);
      return (
        <ElementPanel
          t={work}
          element={element}
          setCover={design.setCover}
          update={(patch) => element && design.updateElement(element.id, patch)}
          remove={design.removeElement}
          duplicate={design.duplicate}
          reorder={design.reorder}
          textRef={textRef}
        />
      );
    }
    case 'page':
      return <PagePanel page={work.page} set={setPage} />;
    case 'watermark':
      return <WatermarkPanel page={work.page} set={setPage} />;
    case 'bands':
      return <BandsPanel t={work} set={set} />;
    case 'type':
      return <TypePanel body={work.body} set={setBody} />;
    case 'steps':
      return <StepsPanel body={work.body} set={setBody} />;
    case 'sections':
      return <SectionsPanel sections={work.sections} set={(sections) => set({ sections })} />;
    case 'info':
      return (
        <fieldset disabled={!info.guide} className="panel-info">
          {info.status === 'failed' && (
            <Notice tone="error" role="alert">
              The guide couldn’t be read, so its document info can’t be changed.
            </Notice>
          )}
          <InfoPanel sop={info.sop} edit={info.editSop} />
        </fieldset>
      );
  }
}
