import { safeAccent } from '@shared/colors';
import type { SiteOptions } from '@shared/site/siteScope';
import type { ChangeEvent } from 'react';
import { ColorInput } from '@/components/ui/ColorInput';
import { Select } from '@/components/ui/Select';
import { TextField } from '@/components/ui/TextField';
import { Toggle } from '@/components/ui/Toggle';
import { tooltip } from '@/components/ui/tooltip';
import { useSettings } from '@/stores/settings';
import { PicturePicker } from '../options/PicturePicker';
import { pickLogo } from '../options/pickLogo';
import { pickFavicon } from './pickFavicon';

const LOGO_BOX = { width: 320, height: 96 };

interface SiteFieldsProps {
  site: SiteOptions;
  onChange: (patch: Partial<SiteOptions>) => void;
}

export function SiteFields({ site, onChange }: SiteFieldsProps) {
  const brand = useSettings(({ settings }) => settings.brand);
  const text = (key: 'name' | 'tagline' | 'footer') => ({
    value: site[key],
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => onChange({ [key]: target.value }),
  });
  return (
    <div className="site-fields">
      <TextField label="Site name" {...text('name')} />
      <TextField label="Tagline" {...text('tagline')} />
      <div className="site-wide">
        <TextField
          label="Footer text"
          placeholder="© Your company · support@example.com"
          {...text('footer')}
        />
      </div>
      <div className="site-row">
        <span className="site-label">Logo</span>
        <PicturePicker
          name="Logo"
          value={site.logo}
          read={(file) => pickLogo(file, LOGO_BOX)}
          onChange={(logo) => onChange({ logo })}
        />
      </div>
      <div className="site-row">
        <span
          className="site-label"
          {...tooltip('The small picture on the browser tab. Without one, the logo is used.')}
        >
          Favicon
        </span>
        <PicturePicker
          name="Favicon"
          value={site.favicon}
          read={pickFavicon}
          onChange={(favicon) => onChange({ favicon })}
        />
      </div>
      {brand.enabled ? (
        <div className="site-line" {...tooltip('Change it in Settings → Brand kit')}>
          <span className="site-swatch" style={{ background: brand.color }} /> Brand kit color and font
        </div>
      ) : (
        <div className="site-row">
          <span className="site-label">Color</span>
          <ColorInput
            label="Site color"
            value={safeAccent(site.accent)}
            onCommit={(accent) => onChange({ accent })}
          />
        </div>
      )}
      <div className="site-row">
        <span className="site-label">Theme</span>
        <Select
          aria-label="Site theme"
          value={site.theme}
          onChange={({ target }) => onChange({ theme: target.value as SiteOptions['theme'] })}
        >
          <option value="auto">Follow visitor</option>
          <option value="light">Light</option>
          <option value="dark">Dark</option>
        </Select>
      </div>
      <div className="site-line">
        <Toggle label="Click-through demos" checked={site.demos} onChange={(demos) => onChange({ demos })} />
        Click-through demos
      </div>
    </div>
  );
}
