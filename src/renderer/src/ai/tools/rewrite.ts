import { parseRewriteAnswer, type RewriteAction, rewritePrompt } from '@shared/ai/prompts';
import { type Editor, getHTMLFromFragment } from '@tiptap/core';
import { DOMParser as RichTextParser } from '@tiptap/pm/model';
import { Selection } from '@tiptap/pm/state';
import { toast } from '@/components/dialogs';
import { ask } from '../requests';

/** Has the selection rewritten, or the whole text when nothing is selected. */
export async function rewrite(editor: Editor, action: RewriteAction): Promise<void> {
  const { doc, selection, schema } = editor.state;
  const { from, to } = selection.empty ? { from: 0, to: doc.content.size } : selection;
  if (!doc.textBetween(from, to, ' ').trim()) return toast('Write something first');
  const html = selection.empty ? editor.getHTML() : getHTMLFromFragment(doc.slice(from, to).content, schema);
  const answer = await ask({ feature: 'ai.rewrite', ...rewritePrompt(html, action), maxTokens: 2000 });

  const { body } = new DOMParser().parseFromString(parseRewriteAnswer(answer), 'text/html');
  if (!body.textContent?.trim()) throw new Error('The AI returned an empty answer');
  if (editor.isDestroyed) return;
  const parser = RichTextParser.fromSchema(schema);
  // The text may have become shorter while the answer was written.
  const { tr } = editor.state;
  const [start, end] = [Math.min(from, tr.doc.content.size), Math.min(to, tr.doc.content.size)];
  // An open slice joins the paragraph around a selection instead of splitting it.
  if (from === 0) tr.replaceWith(start, end, parser.parse(body).content);
  else tr.replaceRange(start, end, parser.parseSlice(body));
  // Left selected, the new text would be lost to the next key.
  editor.view.dispatch(tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map(end)), -1)));
}
