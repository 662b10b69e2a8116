import { type Editor, useEditorState } from '@tiptap/react';
import { Bold, Italic, Link, List, ListOrdered, RemoveFormatting, Underline } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { AiTools } from '@/ai/tools/AiTools';
import { moveFocus } from '@/lib/moveFocus';
import { editLink } from './editLink';
import { StepLinkMenu, type StepLinkTarget } from './StepLinkMenu';
import { ToolButton } from './ToolButton';

interface ToolbarProps {
  editor: Editor;
  stepLinks: readonly StepLinkTarget[];
}

const SIDEWAYS: Record<string, string> = { ArrowLeft: 'ArrowUp', ArrowRight: 'ArrowDown' };

/** Stands over what is above the text, only while the text has the focus. */
export function Toolbar({ editor, stepLinks }: ToolbarProps) {
  const active = useEditorState({
    editor,
    selector: ({ editor }) => ({
      bold: editor.isActive('bold'),
      italic: editor.isActive('italic'),
      underline: editor.isActive('underline'),
      bulletList: editor.isActive('bulletList'),
      orderedList: editor.isActive('orderedList'),
      link: editor.isActive('link'),
    }),
  });
  const run = () => editor.chain().focus();

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key === 'Escape') editor.commands.focus();
    const key = SIDEWAYS[event.key];
    if (!key) return;
    moveFocus(
      { key, defaultPrevented: false, preventDefault: () => event.preventDefault() },
      event.currentTarget,
      '.rich-text-tool:enabled',
    );
  };

  return (
    <div
      role="toolbar"
      aria-label="Formatting"
      data-rt-toolbar=""
      className="rich-text-toolbar"
      // The selection stays where it is.
      onMouseDown={(event) => event.preventDefault()}
      onKeyDown={onKeyDown}
    >
      <ToolButton
        tabIndex={0}
        label="Bold (Ctrl+B)"
        active={active.bold}
        onClick={() => run().toggleBold().run()}
      >
        <Bold />
      </ToolButton>
      <ToolButton label="Italic (Ctrl+I)" active={active.italic} onClick={() => run().toggleItalic().run()}>
        <Italic />
      </ToolButton>
      <ToolButton
        label="Underline (Ctrl+U)"
        active={active.underline}
        onClick={() => run().toggleUnderline().run()}
      >
        <Underline />
      </ToolButton>
      <hr />
      <ToolButton
        label="Bulleted list"
        active={active.bulletList}
        onClick={() => run().toggleBulletList().run()}
      >
        <List />
      </ToolButton>
      <ToolButton
        label="Numbered list"
        active={active.orderedList}
        onClick={() => run().toggleOrderedList().run()}
      >
        <ListOrdered />
      </ToolButton>
      <hr />
      <ToolButton label="Link" active={active.link} onClick={() => editLink(editor)}>
        <Link />
      </ToolButton>
      {stepLinks.length > 0 && <StepLinkMenu editor={editor} targets={stepLinks} />}
      <ToolButton label="Clear formatting" onClick={() => run().unsetAllMarks().clearNodes().run()}>
        <RemoveFormatting />
      </ToolButton>
      <AiTools editor={editor} />
    </div>
  );
}
