import type { BrandKit } from '@shared/brand';
import { FONT_CHOICES } from '@shared/export/template/parts';
import { X } from 'lucide-react';
import { ColorInput } from '@/components/ui/ColorInput';
import { FileButton } from '@/components/ui/FileButton';
import { IconButton } from '@/components/ui/IconButton';
import { LiveInput } from '@/components/ui/LiveInput';
import { attempt } from '@/lib/actions';
import { saveSettings } from '@/lib/saveSettings';
import { useSettings } from '@/stores/settings';
import { Card, PageHeader, Row } from '../layout';
import { SelectField } from '../SelectField';
import { ToggleRow } from '../ToggleRow';
import { BrandPreview } from './BrandPreview';
import { readLogo } from './readLogo';
import './brand.css';

const FONTS = FONT_CHOICES.map((font) => [font, font] as const);

const save = (brand: Partial<BrandKit>) => saveSettings({ brand });
const pickLogo = (file: File) => attempt(async () => save({ logo: await readLogo(file) }));

export function BrandSettings() {
  const brand = useSettings(({ settings }) => settings.brand);
  return (
    <>
      <PageHeader
        title="Brand kit"
        description="Your logo, color and fonts, set once and used by every export: PDF and Word designs, web pages, click-through demos, GIFs, video, PowerPoint, the help-center site and copied guides."
      />
      <Card title="Brand">
        <ToggleRow
          title="Use the brand kit"
          description="Off: each export uses its own colors and design."
          checked={brand.enabled}
          onChange={(enabled) => save({ enabled })}
        />
        <Row
          title="Company name"
          description="On covers and title slides, and as [[Company]] in designs and text."
        >
          <LiveInput
            aria-label="Company name"
            placeholder="Acme Inc."
            className="settings-box"
            value={brand.name}
            onChange={(name) => save({ name })}
          />
        </Row>
        <Row
          title="Logo"
          description="PNG or JPEG. Shown on covers, in document headers and on the help site."
        >
          {brand.logo ? (
            <img src={brand.logo} alt="Your logo" className="brand-logo" />
          ) : (
            <span className="settings-row-description">No logo</span>
          )}
          <FileButton label="Choose logo file" accept="image/png,image/jpeg" onPick={pickLogo}>
            {brand.logo ? 'Change' : 'Choose…'}
          </FileButton>
          {brand.logo && (
            <IconButton label="Remove logo" onClick={() => save({ logo: '' })}>
              <X />
            </IconButton>
          )}
        </Row>
        <Row title="Brand color" description="Step numbers, headings, links, buttons and accents.">
          <ColorInput label="Brand color" value={brand.color} onCommit={(color) => save({ color })} />
        </Row>
        <Row title="Text font">
          <SelectField
            label="Text font"
            value={brand.font}
            options={FONTS}
            onChange={(font) => save({ font })}
          />
        </Row>
        <Row title="Headings font" description="Titles and step headings.">
          <SelectField
            label="Headings font"
            value={brand.headingFont}
            options={[['', 'Same as text'], ...FONTS]}
            onChange={(headingFont) => save({ headingFont })}
          />
        </Row>
      </Card>
      <Card title="Preview">
        <BrandPreview brand={brand} />
      </Card>
      <p className="settings-note">
        PDF and Word designs keep their layout; the brand kit changes their accent color and fonts and adds
        your logo. A logo or author set in one export still wins for that export.
      </p>
    </>
  );
}
