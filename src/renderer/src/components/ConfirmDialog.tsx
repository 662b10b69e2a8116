import { useEffect, useRef, useState } from 'react';
import type { ConfirmRequest } from './dialogs';
import { Button } from './ui/Button';
import { Checkbox } from './ui/Checkbox';
import { Modal } from './ui/Modal';

export function ConfirmDialog({ options, resolve }: ConfirmRequest) {
  const [checked, setChecked] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const cancel = () => resolve(null);

  useEffect(() => button.current?.focus(), []);

  return (
    <Modal
      title={options.title}
      onClose={cancel}
      top
      footer={
        <>
          <Button onClick={cancel}>Cancel</Button>
          <Button
            ref={button}
            variant={options.danger ? 'danger' : 'primary'}
            onClick={() => resolve({ checked })}
          >
            {options.confirmText}
          </Button>
        </>
      }
    >
      <p className="dialog-message">{options.message}</p>
      {options.checkbox && (
        <Checkbox className="dialog-checkbox" checked={checked} onChange={setChecked}>
          {options.checkbox}
        </Checkbox>
      )}
    </Modal>
  );
}
