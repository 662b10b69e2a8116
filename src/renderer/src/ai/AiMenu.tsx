import { ChevronDown, Sparkles } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { Menu } from '@/components/ui/Menu';
import { tooltip } from '@/components/ui/tooltip';
import type { EditorDialog } from '@/editor/editorDialog';
import { useEditor } from '@/editor/store';
import { goTo, routes } from '@/lib/routes';
import './aiMenu.css';

/** The AI tools of the editor's header. */
export function AiMenu({ openDialog }: { openDialog: (dialog: EditorDialog) => void }) {
  const improvable = useEditor(({ steps }) =>
    steps.some(({ settings }) => !settings.contentBlock && !settings.sharedFrom),
  );
  return (
    <fieldset aria-label="AI tools" className="ai-menu">
      <Button
        disabled={!improvable}
        {...tooltip('Review AI suggestions for step titles and instructions before applying')}
        onClick={() => openDialog('ai-improve')}
      >
        <Sparkles /> Improve guide
      </Button>
      <Menu
        label="More AI tools"
        buttonClassName="ai-menu-more"
        trigger={<ChevronDown />}
        items={[
          { label: 'Write step titles and descriptions…', onSelect: () => openDialog('ai-steps') },
          { label: 'Write the introduction…', onSelect: () => openDialog('ai-summary') },
          { label: 'Translate guide…', onSelect: () => openDialog('ai-translate') },
          '-',
          { label: 'AI settings', onSelect: () => goTo(routes.settings('ai')) },
        ]}
      />
    </fieldset>
  );
}
