import { STEP_LINK_PREFIX, stepLinkText } from '@shared/stepLinks';
import type { Editor } from '@tiptap/react';
import { linkedText } from './editLink';
import { ToolMenu } from './ToolMenu';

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
  const link = (target: StepLinkTarget) => {
    const href = STEP_LINK_PREFIX + target.id;
    const chain = editor.chain().focus();
    if (editor.state.selection.empty) chain.insertContent(linkedText(linkText(target), href)).run();
    else chain.setLink({ href }).run();
  };

  const items = targets.map((target) => ({
    key: target.id,
    content: (
      <>
        <span>{target.number}</span>
        <span>{target.title || 'Untitled step'}</span>
      </>
    ),
    onSelect: () => link(target),
  }));
  return (
    <ToolMenu label="Link to step" className="rich-text-steps-button" items={items}>
      #
    </ToolMenu>
  );
}

function linkText({ number, title }: StepLinkTarget): string {
  return number ? stepLinkText(number) : title || 'text section';
}
