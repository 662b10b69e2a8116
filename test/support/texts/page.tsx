import './noCore';
import '@/styles/index.css';
import { LucideProvider } from 'lucide-react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { useDialogStore } from '@/components/dialogs';
import { PromptDialog } from '@/components/dialogs/PromptDialog';
import { RichText } from '@/components/richText/RichText';

const root = createRoot(document.getElementById('root') as HTMLElement);

/** Of the window's dialogs, those that texts open: the others need the core. */
function Dialogs() {
  const { dialog, toasts } = useDialogStore();
  return (
    <>
      {dialog?.kind === 'prompt' && <PromptDialog key={dialog.id} {...dialog} />}
      <p role="alert">{toasts.map(({ message }) => message)}</p>
    </>
  );
}

const targets = [
  { id: 'a', number: '1', title: 'Open settings' },
  { id: 'b', number: '', title: 'Before you start' },
];

/** What tests ask of a page with one formatted text and something else to focus. */
const texts = {
  /** What the text handed over. */
  commits: [] as string[],
  /** The steps that were followed to. */
  followed: [] as string[],

  /** Shows the text, or gives it a new value; without one it goes away. */
  show(value: string | null, stored?: string) {
    const page = (
      <LucideProvider size={16} strokeWidth={1.75}>
        <div style={{ padding: 48 }}>
          {value !== null && (
            <RichText
              value={value}
              stored={stored}
              onCommit={(html) => texts.commits.push(html)}
              placeholder="Add details (optional)…"
              ariaLabel="Step 2 description"
              stepLinks={targets}
              onStepLink={(id) => texts.followed.push(id)}
            />
          )}
          <button type="button">Elsewhere</button>
        </div>
        <Dialogs />
      </LucideProvider>
    );
    // Left to React, a text that goes and the next that comes could be drawn as one that stays.
    flushSync(() => root.render(page));
  },
};

export type Texts = typeof texts;
Object.assign(globalThis, { texts });
