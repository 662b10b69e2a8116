import { ClipboardCopy } from 'lucide-react';
import { Menu, type MenuItem } from '@/components/ui/Menu';
import { copyOpenGuide } from './copyOpenGuide';

const ITEMS: MenuItem[] = [
  { label: 'Copy with screenshots', hint: 'Ctrl+Shift+C', onSelect: () => copyOpenGuide('rich') },
  { label: 'Copy as text', onSelect: () => copyOpenGuide('text') },
  { label: 'Copy as Markdown', onSelect: () => copyOpenGuide('markdown') },
];

export function CopyMenu() {
  const trigger = (
    <>
      <ClipboardCopy /> <span>Copy</span>
    </>
  );
  return <Menu label="Copy guide" buttonClassName="editor-copy" trigger={trigger} items={ITEMS} />;
}
