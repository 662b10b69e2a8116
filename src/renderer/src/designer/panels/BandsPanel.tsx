import type { BandZone, DocumentTemplate, TemplateBand } from '@shared/export/template';
import { Checkbox } from '@/components/ui/Checkbox';
import {
  Captioned,
  Check,
  Group,
  LookEditor,
  Note,
  Num,
  PictureButton,
  PlaceholderMenu,
  TextBox,
} from '../controls';

const ZONES = ['left', 'center', 'right'] as const;

interface BandsPanelProps {
  t: DocumentTemplate;
  set: (patch: Partial<DocumentTemplate>) => void;
}

export function BandsPanel({ t: { header, footer }, set }: BandsPanelProps) {
  return (
    <>
      <BandEditor title="Header" band={header} set={(patch) => set({ header: { ...header, ...patch } })} />
      <BandEditor title="Footer" band={footer} set={(patch) => set({ footer: { ...footer, ...patch } })} />
      <Note>The cover never shows a header or footer, and page numbers start after it.</Note>
    </>
  );
}

interface BandEditorProps {
  title: string;
  band: TemplateBand;
  set: (patch: Partial<TemplateBand>) => void;
}

function BandEditor({ title, band, set }: BandEditorProps) {
  const show = (
    <Checkbox
      aria-label={`Show ${title.toLowerCase()}`}
      checked={band.enabled}
      onChange={(enabled) => set({ enabled })}
    />
  );
  return (
    <Group title={title} aside={show}>
      {band.enabled ? (
        <>
          {ZONES.map((place) => (
            <ZoneEditor
              key={place}
              label={`${title} ${place}`}
              zone={band[place]}
              onChange={(zone) => set({ [place]: zone })}
            />
          ))}
          <LookEditor label={`${title} text`} look={band.look} onChange={(look) => set({ look })} />
          <Check label="Divider line" checked={band.divider} onChange={(divider) => set({ divider })} />
        </>
      ) : (
        <Note>Turned off.</Note>
      )}
    </Group>
  );
}

interface ZoneEditorProps {
  label: string;
  zone: BandZone;
  onChange: (zone: BandZone) => void;
}

function ZoneEditor({ label, zone, onChange }: ZoneEditorProps) {
  const set = (patch: Partial<BandZone>) => onChange({ ...zone, ...patch });
  return (
    <Captioned
      caption={label}
      aside={<PlaceholderMenu page onPick={(token) => set({ text: zone.text + token })} />}
    >
      <TextBox
        label={`${label} text`}
        placeholder="Text, e.g. Page [[Page]] of [[Pages]]"
        value={zone.text}
        onChange={(text) => set({ text })}
      />
      <div className="designer-row">
        <PictureButton
          label={`${label} logo`}
          value={zone.image}
          maxSide={600}
          onChange={(image) => set({ image })}
        />
        {zone.image && (
          <Num
            label={`${label} logo height`}
            value={zone.imageHeight}
            min={3}
            max={40}
            unit="mm"
            onChange={(imageHeight) => set({ imageHeight })}
          />
        )}
      </div>
    </Captioned>
  );
}
