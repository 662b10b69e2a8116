import { newlineInCode } from '@tiptap/pm/commands';
import { history, redo, undo } from '@tiptap/pm/history';
import { keymap } from '@tiptap/pm/keymap';
import { Schema } from '@tiptap/pm/model';
import { EditorState, Plugin, TextSelection } from '@tiptap/pm/state';
import { Decoration, DecorationSet, EditorView } from '@tiptap/pm/view';

/** Plain text with line feeds: a place in the document is one in the text. */
const schema = new Schema({ nodes: { doc: { content: 'text*', code: true }, text: {} } });

const keys = {
  Enter: newlineInCode,
  'Shift-Enter': newlineInCode,
  'Mod-z': undo,
  'Mod-y': redo,
  'Shift-Mod-z': redo,
};

interface TypingBox {
  text: string;
  label: string;
  linesOf: (text: string) => { from: number; to: number }[];
  onType: (text: string) => void;
}

/** The browser leaves a selection in such a field as it is once the pointer is past the edge. */
function selectPastEdge(view: EditorView, { buttons, clientX, clientY }: PointerEvent): void {
  const { left, right, top, bottom } = view.dom.getBoundingClientRect();
  const x = Math.max(left + 1, Math.min(clientX, right - 1));
  const y = Math.max(top + 1, Math.min(clientY, bottom - 1));
  if (buttons !== 1 || (x === clientX && y === clientY)) return;
  const end = document.caretPositionFromPoint(x, y);
  if (end) getSelection()?.extend(end.offsetNode, end.offset);
}

/**
 * A text field with given lines. The browser's own fields also break theirs at hyphens, slashes and more, unlike
 * the finished text.
 */
export function openTypingBox(parent: HTMLElement, { text, label, linesOf, onType }: TypingBox): EditorView {
  const wrapping = new Plugin({
    props: {
      decorations({ doc }) {
        const typed = doc.textContent;
        const lines = linesOf(typed);
        const whole = lines.map(({ from, to }, at) => {
          const next = lines[at + 1];
          const gap = typed.slice(to, next?.from);
          // Blanks at the end belong to the line: split off, they would take the marks of misspelt words along.
          let end = to + gap.search(/\n|$/);
          // A wrapped line leaves out the blank to wrap at. In a broken word, its last letter takes that part.
          if (next && !gap.includes('\n')) end = gap ? to : to - 1;
          return Decoration.inline(from, end, { class: 'annotate-text-line' });
        });
        return DecorationSet.create(doc, whole);
      },
    },
  });
  const doc = schema.node('doc', null, text ? schema.text(text) : []);
  const view = new EditorView(parent, {
    state: EditorState.create({
      doc,
      selection: TextSelection.create(doc, 0, doc.content.size),
      plugins: [history(), keymap(keys), wrapping],
    }),
    attributes: { role: 'textbox', 'aria-label': label, 'aria-multiline': 'true', spellcheck: 'true' },
    handleDOMEvents: {
      pointerdown: (view, { pointerId }) => view.dom.setPointerCapture(pointerId),
      pointermove: selectPastEdge,
      // Without a text on the clipboard, the library would look for one elsewhere, and take the focus along.
      paste(view, event) {
        const pasted = event.clipboardData?.getData('text/plain').replace(/\r\n?/g, '\n');
        if (pasted) view.dispatch(view.state.tr.insertText(pasted));
        event.preventDefault();
        return true;
      },
    },
    dispatchTransaction(change) {
      view.updateState(view.state.apply(change));
      if (change.docChanged) onType(view.state.doc.textContent);
    },
  });
  view.focus();
  return view;
}
