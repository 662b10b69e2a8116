import { readableOn, WHITE } from '../../colors';
import { textWidth } from '../../textWidth';
import type { ExportStep } from '../document';
import { safeFont } from '../safeValues';
import { stepTitle } from '../stepTexts';
import { heading, hex, TEXT_COLOR } from './shapes';
import type { Slide, SlideParagraph } from './slide';

/**
 * The text box in points, with room for twelve entries of one line. It is wider than this, as programs without the font
 * take a wider one.
 */
const ROOM = { width: 720, height: 388 };
const SIZE = 18;
const LINE_HEIGHT = 24;
const GAP = 8;

interface AgendaLook {
  numbering: boolean;
  accent: string;
  font: string;
}

export function agendaSlides(steps: readonly ExportStep[], { numbering, accent, font }: AgendaLook): Slide[] {
  const ink = hex(readableOn(`#${accent}`, WHITE));
  const listed = steps.filter(({ depth, title, number }) => depth === 0 && (title || number));
  if (listed.length < 2) return [];

  const slides: SlideParagraph[][] = [];
  let left = 0;
  for (const step of listed) {
    const text = (numbering && step.number ? `${step.number}.  ` : '') + stepTitle(step);
    const look = { family: safeFont(font), size: SIZE, bold: step.content, italic: false };
    const height = Math.ceil(textWidth(text, look) / ROOM.width) * LINE_HEIGHT;
    if (height > left) {
      slides.push([]);
      left = ROOM.height;
    }
    left -= height + GAP;
    const run = { text, size: SIZE, bold: step.content, color: step.content ? ink : TEXT_COLOR };
    slides.at(-1)!.push({ runs: [run], spaceAfter: GAP });
  }
  return slides.map((paragraphs, at) => ({
    shapes: [
      heading([0.6, 0.4, 12.133, 0.8], at === 0 ? 'Agenda' : 'Agenda (continued)', 28),
      { kind: 'text', box: [0.8, 1.4, 11.733, 5.5], anchor: 'top', paragraphs },
    ],
  }));
}
