import { linkedStep } from '@shared/stepLinks';
import { EditorContent, useEditor } from '@tiptap/react';
import { type FocusEvent, type MouseEvent, useMemo, useState } from 'react';
import type { SaveText } from '@/lib/draft';
import { hasFiles } from '@/lib/droppedImages';
import { extensions, parseOptions } from './extensions';
import { adaptPasted } from './pastedHtml';
import type { StepLinkTarget } from './StepLinkMenu';
import { Toolbar } from './Toolbar';
import { useRichDraft } from './useRichDraft';
import './richText.css';

interface RichTextProps {
  /** Rich text; empty when there is none. */
  value: string;
  /** The value as it is stored, where the steps that it names may have older numbers. */
  stored?: string;
  onCommit: SaveText;
  /** Shown while the text is empty. */
  placeholder?: string;
  ariaLabel: string;
  /** The steps that the text can link to. */
  stepLinks?: readonly StepLinkTarget[];
  onStepLink?: (stepId: string) => void;
  className?: string;
}

const NO_LINKS: readonly StepLinkTarget[] = [];

/** Below the line being written. */
const ROOM_FOR_TOOLBAR = { top: 0, right: 0, bottom: 56, left: 0 };

/** Files are for what is around the text, which the editor would keep from seeing them. */
const leaveFiles = (_: unknown, { dataTransfer }: DragEvent) =>
  dataTransfer !== null && hasFiles({ dataTransfer });

/** A formatted text that saves itself: when the typing pauses, and when it is left. */
export function RichText({
  value,
  stored = value,
  onCommit,
  placeholder = '',
  ariaLabel,
  stepLinks = NO_LINKS,
  onStepLink,
  className = '',
}: RichTextProps) {
  const [content] = useState(value);
  const [focused, setFocused] = useState(false);
  const editorProps = useMemo(
    () => ({
      scrollThreshold: ROOM_FOR_TOOLBAR,
      scrollMargin: ROOM_FOR_TOOLBAR,
      transformPastedHTML: adaptPasted,
      handleDOMEvents: { dragenter: leaveFiles, dragover: leaveFiles, drop: leaveFiles },
      attributes: {
        class: 'vl-prose',
        dir: 'auto',
        'aria-label': ariaLabel,
        'aria-multiline': 'true',
        'aria-placeholder': placeholder,
      },
    }),
    [ariaLabel, placeholder],
  );
  const editor = useEditor({
    extensions,
    content,
    parseOptions: parseOptions(content),
    editorProps,
    onUpdate: () => draft.typed(),
  });
  const draft = useRichDraft(editor, value, stored, onCommit);

  /** A text being edited takes the click for its cursor, unless Ctrl is held. */
  const followed = (event: MouseEvent) => {
    const link = event.target instanceof Element && event.target.closest('a[href]');
    if (!link || !onStepLink || (editor.isFocused && !event.ctrlKey && !event.metaKey)) return null;
    return linkedStep(link.getAttribute('href') ?? '');
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it watches over the text field inside
    <div
      className={`rich-text ${className}`}
      onFocus={() => {
        setFocused(true);
        draft.enter();
      }}
      onBlur={({ currentTarget, relatedTarget }: FocusEvent) => {
        if (currentTarget.contains(relatedTarget)) return;
        setFocused(false);
        draft.leave();
      }}
      onMouseDownCapture={(event) => {
        // The press would move the focus here, and the click would find the text being edited.
        if (followed(event) === null) return;
        event.preventDefault();
        event.stopPropagation();
      }}
      onClickCapture={(event) => {
        const step = followed(event);
        if (step !== null) onStepLink?.(step);
      }}
    >
      <EditorContent editor={editor} />
      {focused && <Toolbar editor={editor} stepLinks={stepLinks} />}
    </div>
  );
}
