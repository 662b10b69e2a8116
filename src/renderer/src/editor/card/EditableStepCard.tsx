import { renumberLinks } from '@shared/stepLinks';
import type { TiptapEditorHTMLElement } from '@tiptap/core';
import { EyeOff } from 'lucide-react';
import { type KeyboardEvent, useMemo } from 'react';
import { CommitLine } from '@/components/CommitField';
import { RichText } from '@/components/richText/RichText';
import { revealStep } from '../revealStep';
import { stepById, useEditor } from '../store';
import { useSavedText } from '../useSavedText';
import { Callouts } from './Callouts';
import { CardFrame, CardNumber } from './CardFrame';
import { Choices } from './Choices';
import { ContextRow } from './ContextRow';
import { cardLabel } from './cardLabel';
import { nameIn } from './nameIn';
import { StatusSelect } from './StatusSelect';
import type { StepCardProps } from './StepCard';
import { StepMenu } from './StepMenu';
import { StepPicture } from './StepPicture';

const CONTROLS = 'input, textarea, select, button, [contenteditable="true"], [role="menu"], [role="toolbar"]';

function showStep(id: string) {
  if (!stepById(id)) return;
  useEditor.getState().select(id);
  revealStep(id);
}

/** Reads like a page of the guide; what can be done to the step shows when the pointer or the focus is on it. */
export function EditableStepCard({ step, item, stepLinks }: StepCardProps) {
  const { id, settings, skipped } = step;
  const { contentBlock } = settings;
  const label = cardLabel(item);
  const title = useSavedText(step, 'title');
  const description = useSavedText(step, 'description');
  const others = useMemo(() => stepLinks.filter((target) => target.id !== id), [stepLinks, id]);

  return (
    <CardFrame
      item={item}
      className={skipped ? 'step-card-skipped' : ''}
      selects={(target) => !target.closest(CONTROLS)}
    >
      {settings.forceNewPage && <span className="step-card-new-page">New page</span>}
      <Callouts step={step} position="before-title" />
      <header className="step-card-header">
        <CardNumber item={item} />
        <div className="step-card-heading">
          <CommitLine
            {...title}
            aria-label={`${label} title`}
            placeholder={contentBlock ? 'Heading' : 'Describe this step, e.g. Click "Save"'}
            data-step-title={id}
            className="step-card-title quiet-field"
            onKeyDown={enterDescription}
          />
          <div className="step-card-marks">
            {skipped && (
              <span className="step-card-skipped-pill">
                <EyeOff size={12} aria-hidden="true" />
                Skipped
              </span>
            )}
            <StatusSelect step={step} />
            <StepMenu step={step} />
          </div>
        </div>
      </header>
      <div className={contentBlock ? '' : 'step-card-body'}>
        {!contentBlock && <ContextRow step={step} />}
        <Callouts step={step} position="after-title" />
        <Callouts step={step} position="before-description" />
        <RichText
          {...description}
          value={renumberLinks(description.value, nameIn(stepLinks))}
          stored={description.value}
          ariaLabel={`${label} description`}
          placeholder={contentBlock ? 'Write text for this section…' : 'Add details (optional)…'}
          stepLinks={others}
          onStepLink={showStep}
          className="step-card-description"
        />
        <Callouts step={step} position="after-description" />
        <Callouts step={step} position="before-image" />
        {!contentBlock && <StepPicture step={step} label={label} />}
        <Callouts step={step} position="after-image" />
        <Choices step={step} />
      </div>
    </CardFrame>
  );
}

/** Enter and Tab go on from the title to the description. Shift+Tab leads from there to what is between them. */
function enterDescription(event: KeyboardEvent<HTMLElement>) {
  const isTab = event.key === 'Tab' && !event.shiftKey;
  if ((event.key !== 'Enter' && !isTab) || event.nativeEvent.isComposing) return;
  event.preventDefault();
  const editor = event.currentTarget
    .closest('[data-step-card]')
    ?.querySelector<TiptapEditorHTMLElement>('.step-card-description [contenteditable]')?.editor;
  // The editor's own command waits for the next frame, and the next key does not.
  editor?.view.focus();
  editor?.chain().setTextSelection(editor.state.doc.content.size).scrollIntoView().run();
}
