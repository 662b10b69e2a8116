import { safeColor } from '@shared/export/safeValues';
import type { DocumentTemplate } from '@shared/export/template';
import './designSwatch.css';

/** A small page in the design's page colour, under an edge in its accent. */
export function DesignSwatch({ design: { body, page } }: { design: DocumentTemplate }) {
  const colors = {
    borderTopColor: safeColor(body.accent),
    background: safeColor(page.background, '#ffffff'),
  };
  return <i className="design-swatch" style={colors} />;
}
