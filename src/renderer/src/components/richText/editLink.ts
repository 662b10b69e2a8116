import type { Editor } from '@tiptap/react';
import { prompt, toast } from '../dialogs';
import { mayLink } from './extensions';

export async function editLink(editor: Editor): Promise<void> {
  const current: string | undefined = editor.getAttributes('link').href;
  const answer = await prompt({
    title: 'Link',
    label: 'URL',
    initial: current ?? 'https://',
    confirmText: 'Apply',
  });
  if (editor.isDestroyed) return;
  const chain = editor.chain().focus();
  const href = answer && (/^[a-z]+:/i.test(answer) ? answer : `https://${answer}`);

  if (!href) chain.run();
  else if (!mayLink(href) || !URL.canParse(href)) {
    chain.run();
    toast('This address can’t be a link', 'error');
  } else if (editor.state.selection.empty && !current) chain.insertContent(linkedText(answer, href)).run();
  else chain.extendMarkRange('link').setLink({ href }).run();
}

export function linkedText(text: string, href: string) {
  return { type: 'text', text, marks: [{ type: 'link', attrs: { href } }] };
}
