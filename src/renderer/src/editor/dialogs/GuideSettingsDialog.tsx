import type { Guide, GuideSettings } from '@shared/records';
import { type ReactNode, useMemo } from 'react';
import { InstructionsField } from '@/ai/InstructionsField';
import { toast } from '@/components/dialogs';
import { PlaceholderEditor } from '@/components/PlaceholderEditor';
import { Modal } from '@/components/ui/Modal';
import { Toggle } from '@/components/ui/Toggle';
import { attempt } from '@/lib/actions';
import { useSettings } from '@/stores/settings';
import { ReviewSettings } from './ReviewSettings';
import './guideSettings.css';

interface GuideSettingsDialogProps {
  guide: Guide;
  onClose: () => void;
}

/** What belongs to the guide as a whole. Every change is saved at once. */
export function GuideSettingsDialog({ guide, onClose }: GuideSettingsDialogProps) {
  const { id, settings } = guide;
  // With every change of the guide the table shows what is stored.
  const placeholders = useMemo(() => [...guide.settings.placeholders], [guide]);
  const globals = useSettings((state) => state.settings.placeholders);

  const save = (change: Partial<GuideSettings>, done?: string) =>
    attempt(async () => {
      await api.guides.update(id, { settings: change });
      if (done) toast(done);
    });

  return (
    <Modal title="Guide settings" width={620} onClose={onClose}>
      <div className="guide-settings">
        <section>
          <h3>Placeholders for this guide</h3>
          <p>
            Use <code>[[key]]</code> in titles, descriptions and callouts. These override global placeholders
            with the same key
            {globals.length > 0 && <GlobalKeys keys={globals.map(({ key }) => key)} />}. Values are filled in
            when you export.
          </p>
          <PlaceholderEditor
            value={placeholders}
            onSave={(changed) => save({ placeholders: changed }, 'Guide placeholders saved')}
          />
        </section>
        <SwitchSection
          title="Zoom in on clicks in exports"
          checked={settings.focusedView}
          onChange={(focusedView) => save({ focusedView })}
        >
          PDF, Word, web page, PowerPoint and image exports show the area around each click instead of the
          whole screenshot. Interactive demos and videos keep the full screen.
        </SwitchSection>
        <SwitchSection
          title="Keep off websites"
          checked={settings.keepOffSites}
          onChange={(keepOffSites) => save({ keepOffSites })}
        >
          Never put this guide on a help-center website, on Dovra Cloud or in a folder, whatever you choose
          when you publish. Good for internal runbooks.
        </SwitchSection>
        <ReviewSettings guide={guide} />
        <section>
          <h3>AI instructions for this guide</h3>
          <p>
            Added after your instructions in Settings → AI whenever AI writes or translates for this guide,
            for example who it’s for or the names to use.
          </p>
          <InstructionsField
            label="AI instructions for this guide"
            value={settings.aiInstructions}
            placeholder={
              'e.g. This guide is for customers, not staff. Call the product "Acme Cloud" and address the reader as "you".'
            }
            onSave={(aiInstructions) => api.guides.update(id, { settings: { aiInstructions } })}
          />
        </section>
      </div>
    </Modal>
  );
}

function GlobalKeys({ keys }: { keys: readonly string[] }) {
  return (
    <>
      {' (global: '}
      {keys.map((key, place) => (
        <span key={key}>
          {place > 0 && ', '}
          <code>[[{key}]]</code>
        </span>
      ))}
      )
    </>
  );
}

interface SwitchSectionProps {
  title: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  children: ReactNode;
}

function SwitchSection({ title, checked, onChange, children }: SwitchSectionProps) {
  return (
    <section className="guide-settings-switch">
      <div>
        <h3>{title}</h3>
        <p>{children}</p>
      </div>
      <Toggle label={title} checked={checked} onChange={onChange} />
    </section>
  );
}
