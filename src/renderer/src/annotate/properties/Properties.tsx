import { KIND_LABELS, picksWords, TOOL_KIND, toolEntry } from '@shared/annotations/tools';
import type { Size } from '@shared/geometry';
import type { Step } from '@shared/records';
import { BringToFront, Copy, CopyPlus, Crop, Layers, SendToBack, Trash2 } from 'lucide-react';
import { useShallow } from 'zustand/react/shallow';
import { plural } from '@/lib/format';
import { duplicateSelection, restack } from '../actions/marks';
import { cropSameSizeSteps } from '../actions/otherSteps';
import { annotate, selectedMarks, useAnnotate } from '../store';
import type { AnnotateState } from '../store/state';
import { ActionButton, Note, Section } from './controls';
import { FindAndHide } from './FindAndHide';
import { QuickActions } from './QuickActions';
import { StyleSections } from './sections/StyleSections';

interface PropertiesProps {
  step: Step;
  image: Size;
  onCopyToSteps: () => void;
}

/** The selected marks as they were when the gesture began, so that a drag does not render the panel. */
function settledSelection(state: AnnotateState) {
  return selectedMarks(state).map((mark) => state.base?.annotations.find(({ id }) => id === mark.id) ?? mark);
}

export function Properties({ step, image, onCopyToSteps }: PropertiesProps) {
  const selection = useAnnotate(useShallow(settledSelection));
  const tool = useAnnotate((state) => state.tool);
  const [primary] = selection;
  const kind = primary?.kind ?? TOOL_KIND[tool];
  const entry = toolEntry(tool);
  const name = primary ? KIND_LABELS[primary.kind] : (entry?.label ?? 'Select');
  return (
    <aside aria-label="Properties" className="props">
      <header className="props-section">
        <h2>{selection.length > 1 ? `${selection.length} items` : name}</h2>
        {!primary && entry && <Note>{entry.hint}</Note>}
      </header>
      {kind && <StyleSections kind={kind} selection={selection} />}
      {primary && <Arrange onCopyToSteps={onCopyToSteps} />}
      {!primary && tool === 'select' && <QuickActions step={step} image={image} />}
      {!primary && picksWords(tool) && (
        <Section>
          <WordStatus />
          {tool === 'redact' && <FindAndHide step={step} />}
        </Section>
      )}
      {tool === 'crop' && <CropActions step={step} />}
    </aside>
  );
}

function Arrange({ onCopyToSteps }: { onCopyToSteps: () => void }) {
  return (
    <Section title="Arrange">
      <div>
        <ActionButton icon={<BringToFront />} keys="]" onClick={() => restack('front')}>
          Bring to front
        </ActionButton>
        <ActionButton icon={<SendToBack />} keys="[" onClick={() => restack('back')}>
          Send to back
        </ActionButton>
        <ActionButton icon={<CopyPlus />} keys="Ctrl+D" onClick={duplicateSelection}>
          Duplicate
        </ActionButton>
        <ActionButton icon={<Copy />} onClick={onCopyToSteps}>
          Copy to other steps…
        </ActionButton>
        <ActionButton icon={<Trash2 />} keys="Del" danger onClick={annotate().deleteSelected}>
          Delete
        </ActionButton>
      </div>
    </Section>
  );
}

function WordStatus() {
  const loading = useAnnotate((state) => state.ocrLoading);
  const lines = useAnnotate((state) => state.ocr?.lines);
  if (loading) return <Note>Recognizing text…</Note>;
  if (!lines) return <Note>No text recognized yet.</Note>;
  return (
    <Note>
      {plural(lines.flatMap(({ words }) => words).length, 'word')} found. Recognized words are outlined.
    </Note>
  );
}

function CropActions({ step }: { step: Step }) {
  const uncropped = useAnnotate(({ crop }) => crop === null);
  return (
    <Section title="Crop">
      <Note>
        Drag the frame or its handles. Press Enter or pick another tool to apply. The full screenshot is kept.
      </Note>
      <div>
        <ActionButton
          icon={<Crop />}
          disabled={uncropped}
          onClick={() => annotate().change(annotate().annotations, null)}
        >
          Remove crop
        </ActionButton>
        <ActionButton icon={<Layers />} disabled={uncropped} onClick={() => cropSameSizeSteps(step)}>
          Apply crop to same-size steps…
        </ActionButton>
      </div>
    </Section>
  );
}
