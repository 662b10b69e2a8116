import type { Step } from '@shared/records';
import {
  ArrowDown,
  ArrowUp,
  Copy,
  Ellipsis,
  EyeOff,
  FilePlus2,
  IndentDecrease,
  IndentIncrease,
  Repeat,
  Split,
  Trash2,
  Type,
} from 'lucide-react';
import { Menu, type MenuItem } from '@/components/ui/Menu';
import { editorActions } from '../commands';
import { useEditor } from '../store';
import { CALLOUT_TYPES } from './calloutTypes';

/** On a selected card the entries act on the whole selection, otherwise on this step alone. */
function chosenWith(id: string): string[] {
  const { selected } = useEditor.getState();
  return selected.includes(id) ? selected : [id];
}

export function StepMenu({ step }: { step: Step }) {
  const { id, settings, skipped } = step;
  const inSet = useEditor((state) => state.guide?.settings.reusable);
  const chosen = () => chosenWith(id);

  const callouts = CALLOUT_TYPES.map(
    ({ type, label, Icon }): MenuItem => ({
      label: `Add ${label.toLowerCase()} callout`,
      icon: <Icon color={`var(--callout-${type})`} />,
      onSelect: () => editorActions.addCallout(id, type),
    }),
  );
  const makeReusable: MenuItem = {
    label: 'Make reusable…',
    icon: <Repeat />,
    onSelect: () => editorActions.makeReusable(chosen()),
  };

  return (
    <Menu
      label="Step actions"
      trigger={<Ellipsis />}
      buttonClassName="step-card-menu"
      items={[
        ...callouts,
        { label: 'Add a choice (if… go to)', icon: <Split />, onSelect: () => editorActions.addBranch(id) },
        '-',
        {
          label: 'Duplicate',
          icon: <Copy />,
          hint: 'Ctrl+D',
          onSelect: () => editorActions.duplicate(chosen()),
        },
        ...(inSet ? [] : [makeReusable]),
        {
          label: 'Move up',
          icon: <ArrowUp />,
          hint: 'Alt+↑',
          onSelect: () => editorActions.rearrange('up', chosen()),
        },
        {
          label: 'Move down',
          icon: <ArrowDown />,
          hint: 'Alt+↓',
          onSelect: () => editorActions.rearrange('down', chosen()),
        },
        {
          label: 'Make substep',
          icon: <IndentIncrease />,
          hint: 'Tab',
          onSelect: () => editorActions.rearrange('indent', chosen()),
        },
        {
          label: 'Move out a level',
          icon: <IndentDecrease />,
          hint: 'Shift+Tab',
          onSelect: () => editorActions.rearrange('outdent', chosen()),
        },
        '-',
        {
          label: 'Skip in export',
          icon: <EyeOff />,
          checked: skipped,
          onSelect: () => editorActions.toggleSkip(chosen()),
        },
        {
          label: 'Start on a new page',
          icon: <FilePlus2 />,
          checked: settings.forceNewPage,
          onSelect: () => editorActions.toggleSetting(id, 'forceNewPage'),
        },
        {
          label: 'Text-only content block',
          icon: <Type />,
          checked: settings.contentBlock,
          onSelect: () => editorActions.toggleSetting(id, 'contentBlock'),
        },
        '-',
        {
          label: 'Delete',
          icon: <Trash2 />,
          hint: 'Del',
          danger: true,
          onSelect: () => editorActions.trash(chosen()),
        },
      ]}
    />
  );
}
