import { useEffect, useRef, useState } from 'react';
import { Button } from '../ui/Button';
import { Checkbox } from '../ui/Checkbox';
import type { ConfirmRequest } from '.';
import { QuestionDialog } from './QuestionDialog';

export function ConfirmDialog({ options, resolve }: ConfirmRequest) {
  const [checked, setChecked] = useState(false);
  const button = useRef<HTMLButtonElement>(null);

  useEffect(() => button.current?.focus(), []);

  return (
    <QuestionDialog
      title={options.title}
      onCancel={() => resolve(null)}
      answer={
        <Button
          ref={button}
          variant={options.danger ? 'danger' : 'primary'}
          onClick={() => resolve({ checked })}
        >
          {options.confirmText}
        </Button>
      }
    >
      <p className="dialog-message">{options.message}</p>
      {options.checkbox && (
        <Checkbox className="dialog-checkbox" checked={checked} onChange={setChecked}>
          {options.checkbox}
        </Checkbox>
      )}
    </QuestionDialog>
  );
}
