import { bounds } from '@shared/annotations/geometry';
import { picksWords } from '@shared/annotations/tools';
import type { OcrLine } from '@shared/capture';
import type { ImageRect } from '@shared/geometry';
import { growRect } from '@shared/rects';
import { allWords, type PickedWord, wordsIn } from '@shared/words';
import { memo } from 'react';
import { selectedMarks, useAnnotate } from '../store';
import { CropOverlay } from './CropOverlay';
import type { Feedback, Stage } from './gestures/gesture';
import { ACCENT, FAINT_ACCENT, MarkHandles } from './handles';

interface OverlayProps {
  stage: Stage;
  view: ImageRect;
  feedback: Feedback;
  hoverWord: PickedWord | undefined;
}

/** What the person needs to work on the picture, in the picture's coordinates. */
export function Overlay({ stage, view, feedback, hoverWord }: OverlayProps) {
  const { k, image, pendingCrop } = stage;
  const { marquee, wordArea, guides = [] } = feedback;
  const state = useAnnotate();
  const { tool, ocr, crop, editingText } = state;
  const selection = selectedMarks(state);
  const lines = picksWords(tool) ? ocr?.lines : undefined;
  const hovered = hoverWord ? [hoverWord] : [];
  const picked = lines ? (wordArea ? wordsIn(lines, wordArea) : hovered) : [];
  const guideLines = guides.map((guide) =>
    'x' in guide ? `M${guide.x} ${view.y}v${view.height}` : `M${view.x} ${guide.y}h${view.width}`,
  );

  return (
    <svg
      className="annotate-overlay"
      viewBox={`${view.x} ${view.y} ${view.width} ${view.height}`}
      aria-hidden="true"
    >
      {lines && <WordBoxes lines={lines} k={k} />}
      <g fill={tool === 'redact' ? 'rgba(15,23,42,0.45)' : 'rgba(47,124,246,0.3)'}>
        {picked.map(({ line, index, box }) => (
          <rect key={`${line}.${index}`} {...growRect(box, 2)} rx={2 * k} />
        ))}
      </g>
      {wordArea && (
        <rect
          {...wordArea}
          fill="none"
          stroke={ACCENT}
          strokeWidth={k}
          strokeDasharray={`${4 * k} ${3 * k}`}
        />
      )}
      <g fill="none" stroke={ACCENT} strokeWidth={1.5 * k} strokeDasharray={`${5 * k} ${3 * k}`}>
        {selection.map((mark) => (
          <rect key={mark.id} {...growRect(bounds(mark), 3 * k)} />
        ))}
      </g>
      {selection.length === 1 && !editingText && <MarkHandles mark={selection[0]!} k={k} />}
      {guideLines.map((line) => (
        <path key={line} d={line} stroke="#ec4899" strokeWidth={k} />
      ))}
      {marquee && <rect {...marquee} fill={FAINT_ACCENT} stroke={ACCENT} strokeWidth={k} />}
      {tool === 'crop' && (
        <CropOverlay crop={pendingCrop ?? crop ?? { x: 0, y: 0, ...image }} image={image} k={k} />
      )}
    </svg>
  );
}

const WordBoxes = memo(function WordBoxes({ lines, k }: { lines: OcrLine[]; k: number }) {
  return (
    <g fill="rgba(47,124,246,0.10)" stroke="rgba(47,124,246,0.45)" strokeWidth={k}>
      {allWords(lines).map(({ line, index, box }) => (
        <rect key={`${line}.${index}`} {...growRect(box, 1)} rx={2 * k} />
      ))}
    </g>
  );
});
