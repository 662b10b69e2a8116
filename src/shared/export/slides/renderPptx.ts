import type { ExportDocument } from '../document';
import type { ExportOptions } from '../options';
import type { PictureLookup } from '../picture';
import type { PlaceholderTable } from '../placeholderValues';
import { coverContent } from '../web/cover';
import { agendaSlides } from './agendaSlides';
import { writeDeck } from './pptx/writeDeck';
import { hex } from './shapes';
import { stepSlides } from './stepSlides';
import { titleSlide } from './titleSlide';

export interface PptxInput {
  doc: ExportDocument;
  options: ExportOptions;
  values: PlaceholderTable;
  image: PictureLookup;
}

/** The guide as a slide deck. */
export function renderPptx({ doc, options, values, image }: PptxInput): Uint8Array {
  const { cover, includeIntro, toc, numbering } = options;
  const accent = hex(options.accent);
  const font = options.font.trim() || 'Segoe UI';
  const slides = [
    titleSlide(coverContent(doc, cover, values), accent, includeIntro ? doc.introText : ''),
    ...(toc ? agendaSlides(doc.steps, { numbering, accent, font }) : []),
    ...doc.steps.flatMap((step) => stepSlides(step, step.image && image(step.image), { numbering, accent })),
  ];
  return writeDeck({ title: doc.title, font, accent, slides });
}
