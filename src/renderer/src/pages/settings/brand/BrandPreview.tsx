import type { BrandKit } from '@shared/brand';
import { inkOn, readableOn, WHITE } from '@shared/colors';
import { safeFont } from '@shared/export/safeValues';
import type { CSSProperties } from 'react';

/** A sample guide page in the kit, whether or not the kit is on. */
export function BrandPreview({ brand: { name, logo, color, font, headingFont } }: { brand: BrandKit }) {
  const look = {
    '--brand': color,
    '--brand-ink': inkOn(color),
    '--brand-link': readableOn(color, WHITE),
    '--brand-headings': safeFont(headingFont || font),
    fontFamily: safeFont(font),
  };
  return (
    <section aria-label="Brand preview" className="brand-preview" style={look as CSSProperties}>
      <div className="brand-preview-band">
        <div>
          <p className="brand-preview-title">Submit an expense report</p>
          <p>{name || 'Your company'} · Version 2.1</p>
        </div>
        {logo && <img src={logo} alt="" className="brand-logo" />}
      </div>
      <div className="brand-preview-body">
        <p className="brand-preview-step">
          <span className="brand-preview-badge">1</span>
          <span className="brand-preview-heading">Click “New report”</span>
        </p>
        <p>
          Open <b>My reports</b> and click <span className="brand-preview-link">New report</span> in the
          top-right corner.
        </p>
        <p className="brand-preview-note">Receipts are required over $75.</p>
      </div>
    </section>
  );
}
