import { STEP_LINK_PREFIX, stepLinkText } from '@shared/stepLinks';
import type { Editor } from '@tiptap/react';
import { type KeyboardEvent, useId, useRef, useState } from 'react';
import { moveFocus } from '@/lib/moveFocus';
import { linkedText } from './editLink';
import { ToolButton } from './ToolButton';

/** A step that a text can link to. */
export interface StepLinkTarget {
  id: string;
  /** Its outline number; empty for a text section. */
  number: string;
  title: string;
}

interface StepLinkMenuProps {
  editor: Editor;
  targets: readonly StepLinkTarget[];
}

export function StepLinkMenu({ editor, targets }: StepLinkMenuProps) {
  const [open, setOpen] = useState(false);
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  const walk = (event: KeyboardEvent) => list.current && moveFocus(event, list.current, 'button');

  const link = (target: StepLinkTarget) => {
    const href = STEP_LINK_PREFIX + target.id;
    const chain = editor.chain().focus();
    if (editor.state.selection.empty) chain.insertContent(linkedText(linkText(target), href)).run();
    else chain.setLink({ href }).run();
  };

  return (
    <>
      <ToolButton
        label="Link to step"
        className="rich-text-tool rich-text-steps-button"
        aria-haspopup="menu"
        popoverTarget={id}
        onKeyDown={walk}
      >
        #
      </ToolButton>
      <div
        id={id}
        popover="auto"
        role="menu"
        aria-label="Link to step"
        className="rich-text-steps"
        onBeforeToggle={({ newState }) => setOpen(newState === 'open')}
        ref={list}
        onKeyDown={walk}
      >
        {open &&
          targets.map((target) => (
            <button
              key={target.id}
              type="button"
              role="menuitem"
              popoverTarget={id}
              popoverTargetAction="hide"
              onClick={() => link(target)}
            >
              <span>{target.number}</span>
              <span>{target.title || 'Untitled step'}</span>
            </button>
          ))}
      </div>
    </>
  );
}

function linkText({ number, title }: StepLinkTarget): string {
  return number ? stepLinkText(number) : title || 'text section';
}
