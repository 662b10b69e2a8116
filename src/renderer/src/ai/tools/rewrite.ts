import { parseRewriteAnswer, type RewriteAction, rewritePrompt } from '@shared/ai/prompts';
import { numberedForReaders, renumberLinks } from '@shared/stepLinks';
import { type Editor, getHTMLFromFragment, type Range } from '@tiptap/core';
import { type Node, DOMParser as RichTextParser } from '@tiptap/pm/model';
import { Selection } from '@tiptap/pm/state';
import { toast } from '@/components/dialogs';
import { replaceChanged } from '@/components/richText/replaceChanged';
import { nameIn } from '@/editor/card/nameIn';
import { useEditor } from '@/editor/store';
import { ask } from '../requests';
import { answerInText } from './answerInText';

/** Has the selection rewritten, or the whole text when nothing is selected. */
export async function rewrite(editor: Editor, action: RewriteAction): Promise<void> {
  const { doc, selection, schema } = editor.state;
  const whole = selection.empty || selection.from === 0;
  const range = withoutBlanks(doc, whole ? { from: 0, to: doc.content.size } : selection);
  if (range.from === range.to) return toast('Write something first');
  const html = getHTMLFromFragment(doc.slice(range.from, range.to, whole).content, schema);
  // The answer may name a step in plain words, whose number nobody corrects for the readers.
  const text = numberedForReaders(useEditor.getState().steps)(html);

  await answerInText(editor, range, askFor(text, action), (tr, { from, to }, body) => {
    const parser = RichTextParser.fromSchema(schema);
    const { selection } = tr;
    const isWhole = from === Selection.atStart(tr.doc).from && to === Selection.atEnd(tr.doc).to;
    // An open slice joins the paragraph around a selection instead of splitting it.
    if (whole && isWhole) replaceChanged(tr, parser.parse(body));
    else tr.replaceRange(from, to, parser.parseSlice(body));
    // Left selected, the new text would be lost to the next key.
    if (selection.from < to && selection.to > from)
      tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map(to)), -1));
  });
}

/** Answers have no blanks and empty lines at their ends, so those of the text must stay. */
function withoutBlanks(doc: Node, { from, to }: Range): Range {
  const isBlank = (at: number) => !doc.textBetween(at, at + 1).trim();
  while (from < to && isBlank(from)) from++;
  while (from < to && isBlank(to - 1)) to--;
  return { from, to };
}

async function askFor(text: string, action: RewriteAction): Promise<HTMLElement> {
  return read(await ask({ feature: 'ai.rewrite', ...rewritePrompt(text, action), maxTokens: 2000 }));
}

function read(answer: string): HTMLElement {
  const html = renumberLinks(parseRewriteAnswer(answer), nameIn(useEditor.getState().flat));
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  if (!body.textContent?.trim()) throw new Error('The AI returned an empty answer');
  return body;
}
