import { readableOn, WHITE } from '../../colors';
import type { ExportStep } from '../document';
import { stepTitle } from '../stepTexts';
import { heading, hex, TEXT_COLOR } from './shapes';
import type { Slide, SlideParagraph } from './slide';

const PER_SLIDE = 12;

export function agendaSlides(steps: readonly ExportStep[], numbering: boolean, accent: string): Slide[] {
  const ink = hex(readableOn(`#${accent}`, WHITE));
  const entries = steps
    .filter(({ depth, title, number }) => depth === 0 && (title || number))
    .map((step): SlideParagraph => {
      const text = (numbering && step.number ? `${step.number}.  ` : '') + stepTitle(step);
      const run = { text, size: 18, bold: step.content, color: step.content ? ink : TEXT_COLOR };
      return { runs: [run], spaceAfter: 8 };
    });
  if (entries.length < 2) return [];
  return Array.from({ length: Math.ceil(entries.length / PER_SLIDE) }, (_, at) => {
    const paragraphs = entries.slice(at * PER_SLIDE, (at + 1) * PER_SLIDE);
    return {
      shapes: [
        heading([0.6, 0.4, 12.133, 0.8], at === 0 ? 'Agenda' : 'Agenda (continued)', 28),
        { kind: 'text', box: [0.8, 1.4, 11.733, 5.5], anchor: 'top', paragraphs },
      ],
    };
  });
}
