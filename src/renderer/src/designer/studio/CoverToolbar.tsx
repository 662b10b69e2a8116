import type { CoverElement } from '@shared/export/template';
import { Circle, Image, Minus, Square, Table, Type } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/components/ui/Button';
import { Choice } from '@/components/ui/Choice';
import { FileButton } from '@/components/ui/FileButton';
import { tooltip } from '@/components/ui/tooltip';
import { newElement } from '../canvas/elements';
import { optionsOf } from '../controls';
import { PICTURE_TYPES, readPicture } from '../controls/readPicture';
import type { DesignState } from './designStore';

const VIEWS = optionsOf({ design: 'Design', preview: 'PDF preview' });

export function CoverToolbar({ design: { add, view, setView } }: { design: DesignState }) {
  const tool = (text: string, icon: ReactNode, make: () => CoverElement) => {
    const name = `Add ${text.toLowerCase()}`;
    return (
      <Button variant="ghost" aria-label={name} data-tooltip={name} onClick={() => add(make())}>
        {icon} {text}
      </Button>
    );
  };
  const addPicture = async (file: File) => {
    const picture = await readPicture(file).catch(() => null);
    if (picture) add(newElement('image', picture));
  };

  return (
    <div role="toolbar" aria-label="Cover elements" className="studio-tools">
      {tool('Text', <Type />, () => newElement('text'))}
      <FileButton
        variant="ghost"
        label="Add picture"
        accept={PICTURE_TYPES}
        {...tooltip('Add a picture or logo')}
        onPick={addPicture}
      >
        <Image aria-hidden="true" /> Picture
      </FileButton>
      {tool('Rectangle', <Square />, () => newElement('shape'))}
      {tool('Ellipse', <Circle />, () => ({ ...newElement('shape'), shape: 'ellipse', x: 40, w: 20, h: 14 }))}
      {tool('Line', <Minus />, () => newElement('line'))}
      {tool('Document table', <Table />, () => newElement('table'))}
      <Choice label="Cover view" value={view} options={VIEWS} onChange={setView} />
    </div>
  );
}
