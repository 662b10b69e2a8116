import { Redo2, Share2, Trash2, Undo2, X } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { Pill } from '@/components/ui/Pill';
import { Select } from '@/components/ui/Select';
import { tooltip } from '@/components/ui/tooltip';
import { ImportDesignButton } from '../ImportDesignButton';
import type { DesignActions } from './designActions';
import type { DesignState } from './designStore';

interface TopBarProps {
  design: DesignState;
  actions: DesignActions;
  closeLabel: string;
}

export function TopBar({ design, actions, closeLabel }: TopBarProps) {
  const { designs, work, dirty } = design;
  const listed = designs.some(({ id }) => id === work.id);
  const group = (label: string, builtIn: boolean) => {
    const members = designs.filter((member) => member.builtIn === builtIn);
    if (members.length === 0) return null;
    return (
      <optgroup label={label}>
        {members.map(({ id, name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </optgroup>
    );
  };

  return (
    <div className="studio-bar">
      <div className="studio-bar-design">
        <h2>Document designer</h2>
        <Select
          aria-label="Design"
          className="studio-bar-select"
          value={listed ? work.id : ''}
          onChange={({ target }) => actions.choose(target.value)}
        >
          {!listed && <option value="" hidden />}
          {group('Built-in', true)}
          {group('Your designs', false)}
        </Select>
        {!work.builtIn && (
          <Button variant="ghost" aria-label="Rename design" onClick={actions.rename}>
            Rename
          </Button>
        )}
        {dirty && <Pill tone="attention">Unsaved changes</Pill>}
      </div>
      <div className="studio-bar-actions">
        <IconButton label="Undo" disabled={design.undo.length === 0} onClick={design.doUndo}>
          <Undo2 />
        </IconButton>
        <IconButton label="Redo" disabled={design.redo.length === 0} onClick={design.doRedo}>
          <Redo2 />
        </IconButton>
        <ImportDesignButton onPick={actions.importFile} />
        <Button {...tooltip('Save this design as a file to share')} onClick={actions.exportFile}>
          <Share2 aria-hidden="true" /> Share file
        </Button>
        {!work.builtIn && (
          <IconButton label="Delete design" onClick={actions.remove}>
            <Trash2 />
          </IconButton>
        )}
        <Button onClick={actions.saveAs}>Save as new…</Button>
        <Button disabled={!dirty} onClick={actions.save}>
          Save
        </Button>
        <Button variant="primary" onClick={() => actions.close(true)}>
          {closeLabel}
        </Button>
        <IconButton label="Close designer" onClick={() => actions.close(false)}>
          <X />
        </IconButton>
      </div>
    </div>
  );
}
